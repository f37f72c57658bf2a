/** Prepares a device with a case whose used units have all kinds of prices. */
import type { OpenCase } from '../../src/bl/case/openCase.ts';
import { openStoredCase } from '../../src/bl/case/openStoredCase.ts';
import { businessSettings } from '../../src/database/lists/businessSettings.ts';
import { priceExceptionCodes } from '../../src/database/lists/priceExceptionCodes.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { defaultPreferences, setUp } from '../../src/database/session/setUp.ts';
import { caseDetailService } from '../../src/synchronization/case/caseDetailsDownload.ts';
import { emptyTables } from './caseSample.ts';
import type { Client } from './devserverClient.ts';

export const me = 1007;
const caseId = 2105;

/**
 * Starts from the default preferences, so each call also undoes other changed preferences.
 */
export const work = (appMode: 'onLine' | 'offLine') => setUp.set({ ...defaultPreferences, appMode });

/**
 * Reads the session id at each call, so a session must be saved before.
 */
export const download = () =>
  caseDetailService('north', me, currentSession.select().sessionId, undefined, caseId);

export async function open(): Promise<OpenCase> {
  const openCase = await openStoredCase(caseId);
  if (!openCase) throw new Error('The device has no case.');
  return openCase;
}

/**
 * Returns the object that the server itself uses, not a copy. Tests change the server's case
 * through it and see later changes in it.
 */
export function onServer({ company }: Client) {
  const stored = company.sample.cases.get(caseId);
  if (!stored) throw new Error('The server has no case.');
  return stored;
}

/** Restores the sample company, and downloads the case to an empty device. */
export async function prepareDevice(company: Client): Promise<void> {
  // The server is reset and the tables are emptied before anything is downloaded. The session must
  // be saved before `download`, which takes its session id from there. The lists of codes and
  // settings are stored before the case, so the device is complete when a test opens the case.
  await company.dev('reset');
  await emptyTables();
  const record = { customer: 'north', userId: me, sessionId: `S${me}-1`, timeZone: 'EST' };
  currentSession.save({ ...currentSession.select(), ...record });
  work('onLine');
  await priceExceptionCodes.replaceAll(me, await company.call('getPriceExceptionCodesV4'));
  await businessSettings.replaceAll(me, await company.call('getBusinessSettingsV4'));
  await download();
}
