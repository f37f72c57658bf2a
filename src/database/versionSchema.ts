/** The app version that created the tables of a customer's database. Null if the tables do not exist yet. */
import { localEntries } from '../platform/localStorage.ts';

const key = (database: string) => `${database}VersionSchema`;

export const versionSchema = {
  get: (database: string): string | null => localEntries.getItem(key(database)),
  set: (database: string, version: string): void => localEntries.setItem(key(database), version),
};
