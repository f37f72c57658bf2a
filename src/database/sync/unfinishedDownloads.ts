/**
 * The lists of each user whose download was started but not completed. These lists must be downloaded again, even if
 * they have as many entries as the server's lists.
 */
import type { User } from '../session/currentSession.ts';
import { readRecord, writeRecord } from '../storedRecord.ts';

const key = 'unfinishedDownloads';

function change({ customer, userId }: User, update: (items: readonly string[]) => readonly string[]): void {
  const stored = readRecord<Record<string, string[]>>(key) ?? {};
  const user = `${customer}/${userId}`;
  writeRecord(key, { ...stored, [user]: update(stored[user] ?? []) });
}

export const unfinishedDownloads = {
  get({ customer, userId }: User): readonly string[] {
    return readRecord<Record<string, string[]>>(key)?.[`${customer}/${userId}`] ?? [];
  },

  add: (user: User, items: readonly string[]): void =>
    change(user, (unfinished) => [...new Set([...unfinished, ...items])]),

  remove: (user: User, item: string): void =>
    change(user, (unfinished) => unfinished.filter((other) => other !== item)),
};
