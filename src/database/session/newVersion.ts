/** The first start of a version makes all data anew. Until somebody has signed in with it, there is nobody's to be used. */
import { localEntries } from '../../platform/localStorage.ts';
import { currentSession } from './currentSession.ts';

const key = 'newVersion';

export const newVersion = {
  hasBegun: (): void => localEntries.setItem(key, 'Y'),

  isWithoutUser: (): boolean => localEntries.getItem(key) !== null && currentSession.select().userId === '',
};
