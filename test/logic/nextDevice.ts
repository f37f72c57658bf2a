/** Prepares tests that send the user's entries to the server, and download them to another device. */
import { afterAll, beforeAll, beforeEach } from 'vitest';
import type { SurgicalCase } from '../../devserver/data/surgicalCase.ts';
import { currentCase, type OpenCase } from '../../src/bl/case/openCase.ts';
import { openStoredCase } from '../../src/bl/case/openStoredCase.ts';
import { account } from '../../src/bl/session/account.ts';
import { uploadMarkedCases } from '../../src/bl/sync/uploadMarkedCases.ts';
import { executeTransaction } from '../../src/database/commands.ts';
import { customerTableNames } from '../../src/database/schema/tables.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { defaultPreferences, setUp } from '../../src/database/session/setUp.ts';
import { caseDetailService } from '../../src/synchronization/case/caseDetailsDownload.ts';
import { referenceDownloads } from '../../src/synchronization/lists/referenceDownloads.ts';
import { column, emptyTables } from './caseSample.ts';
import { type Client, openCompany } from './devserverClient.ts';

export let company: Client;

export const me = 1007;
export const session = () => currentSession.select();

/** The tables that contain rows before any case is stored. */
let lists: readonly string[] = [];

export const work = (appMode: 'onLine' | 'offLine') => setUp.set({ ...defaultPreferences, appMode });

/** Signs the user in on an empty device, and downloads all lists, but no cases. */
export async function setUpDevice(): Promise<void> {
  await emptyTables();
  currentSession.save({ ...session(), customer: 'north', userId: me, sessionId: `S${me}-1` });
  work('onLine');
  const downloads = Object.values(referenceDownloads);
  await Promise.all(downloads.map((download) => download('north', me, session().sessionId)));
  const filled = customerTableNames.map((table) => column(`SELECT '${table}' FROM ${table} LIMIT 1`));
  lists = (await Promise.all(filled)).flat() as string[];
  account.branches = (await column('SELECT DISTINCT branchId FROM salesReps')) as number[];
}

/** Deletes everything except the downloaded lists, as on another device. */
export async function takeNextDevice(): Promise<void> {
  currentCase.close();
  const ofCases = customerTableNames.filter((table) => !lists.includes(table));
  await executeTransaction(
    'customer',
    ofCases.map((table) => ({ sql: `DELETE FROM ${table}` })),
  );
  work('onLine');
}

/** Restores the sample company and deletes all cases from the device before each test. */
export function startAnew(): void {
  beforeAll(async () => {
    company = await openCompany();
    await setUpDevice();
  });
  afterAll(() => company.close());
  beforeEach(async () => {
    await company.dev('reset');
    await takeNextDevice();
  });
}

export async function open({ id }: { readonly id: number }): Promise<OpenCase> {
  const openCase = await openStoredCase(id);
  if (!openCase) throw new Error(`No case ${id}.`);
  return openCase;
}

export async function download(onServer: SurgicalCase): Promise<OpenCase> {
  await caseDetailService('north', me, session().sessionId, undefined, onServer.id);
  return open(onServer);
}

/** Sends all unsent cases. Closes the open case first, because a sync does not send the open case. */
export function sendMarked(onNews?: () => unknown): ReturnType<typeof uploadMarkedCases> {
  currentCase.close();
  return uploadMarkedCases(session(), onNews);
}

/** Returns a case of the signed-in user on the server. */
export function findCase(condition: (one: SurgicalCase) => boolean): SurgicalCase {
  const cases = [...company.company.sample.cases.values()];
  const found = cases.find((one) => one.salesRepId === me && condition(one));
  if (!found) throw new Error('The sample has no such case.');
  return found;
}
