/** Records kept as JSON texts beside the databases, so that they are there before a database is open. */
import { showError } from '../core/dialogs.ts';
import { localEntries } from '../platform/localStorage.ts';

/** Nothing when none is stored. A text that cannot be read is shown as an error and counts as none. */
export function readRecord<R extends object>(key: string): Partial<R> | undefined {
  const text = localEntries.getItem(key);
  if (text === null) return undefined;
  try {
    return JSON.parse(text) as Partial<R>;
  } catch (error) {
    void showError(error);
    return undefined;
  }
}

export function writeRecord<R extends object>(key: string, record: R): void {
  localEntries.setItem(key, JSON.stringify(record));
}
