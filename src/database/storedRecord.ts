/** Stores records as JSON texts in local storage, because they are needed before a database is open. */
import { showError } from '../core/dialogs.ts';
import { localEntries } from '../platform/localStorage.ts';

/** Returns undefined if no record is stored. If the text is not valid JSON, shows an error and returns undefined. */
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
