/** The app version that made the tables of each customer's database. Nothing while they have still to be made. */
import { localEntries } from '../platform/localStorage.ts';

const key = (database: string) => `${database}VersionSchema`;

export const versionSchema = {
  get: (database: string): string | null => localEntries.getItem(key(database)),
  set: (database: string, version: string): void => localEntries.setItem(key(database), version),
};
