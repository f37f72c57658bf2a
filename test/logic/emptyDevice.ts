import { afterAll, beforeAll, beforeEach } from 'vitest';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { defaultPreferences, setUp } from '../../src/database/session/setUp.ts';
import { emptyTables } from './caseSample.ts';
import { type Client, openCompany } from './devserverClient.ts';

export let company: Client;

export const me = 1007;

/** Restores the sample company and empties the device before each test. */
export function startEmpty(): void {
  beforeAll(async () => {
    company = await openCompany();
  });
  afterAll(() => company.close());
  beforeEach(async () => {
    await company.dev('reset');
    await emptyTables();
    currentSession.save({ ...currentSession.select(), customer: 'north', userId: me, sessionId: `S${me}-1` });
    setUp.set({ ...defaultPreferences, appMode: 'onLine' });
  });
}
