/**
 * Remembers the first start of a new app version, which deletes all downloaded data. `isWithoutUser` is true until a
 * user has signed in with this version. Before that, nobody can sign in off line.
 */
import { localEntries } from '../../platform/localStorage.ts';
import { currentSession } from './currentSession.ts';

const key = 'newVersion';

export const newVersion = {
  hasBegun: (): void => localEntries.setItem(key, 'Y'),

  isWithoutUser: (): boolean => localEntries.getItem(key) !== null && currentSession.select().userId === '',
};
