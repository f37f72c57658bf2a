/** Tests replies that arrive after a user of another customer has signed in. */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { SurgicalCase } from '../../devserver/data/surgicalCase.ts';
import { locationInventory } from '../../src/bl/lists/locationInventory.ts';
import { downloadItems } from '../../src/bl/sync/items.ts';
import { callEngine } from '../../src/database/connection.ts';
import { createCustomer } from '../../src/database/customerDatabase.ts';
import { customerTableNames } from '../../src/database/schema/tables.ts';
import { caseDetailService } from '../../src/synchronization/case/caseDetailsDownload.ts';
import { casePhotoListByCaseId, downloadPhoto } from '../../src/synchronization/case/casePhotos.ts';
import { settingsDownloads } from '../../src/synchronization/settings/settingsDownloads.ts';
import { column } from './caseSample.ts';
import { type Client, openCompany } from './devserverClient.ts';
import { download, me, session, setUpDevice } from './nextDevice.ts';

let company: Client;
let withPhotos: SurgicalCase;

/** Runs after the server has answered, and before the app receives the answer. */
let meanwhile: () => Promise<unknown> = async () => undefined;

beforeAll(async () => {
  company = await openCompany();
  const { fetch } = globalThis;
  vi.stubGlobal('fetch', async (url: string, options: RequestInit) => {
    const reply = await fetch(url, options);
    await meanwhile();
    return reply;
  });
  const cases = [...company.company.sample.cases.values()];
  withPhotos = cases.find(({ photos }) => photos.length > 0) as SurgicalCase;
  await setUpDevice();
  await download(withPhotos);
  await casePhotoListByCaseId(session(), withPhotos.id);
});

afterAll(() => company.close());

beforeEach(async () => {
  meanwhile = async () => undefined;
  await createCustomer('north');
});

const user = () => [session().customer, me, session().sessionId] as const;
const requests: readonly (readonly [string, () => Promise<unknown>])[] = [
  // Labels are not stored in a table.
  ...downloadItems
    .filter(({ id }) => id !== 'downloadLanguage')
    .map((item) => [item.id, () => item.download(...user())] as const),
  // Test each download alone, because the download list does not wait for all of them if one fails.
  ...Object.entries(settingsDownloads).map(([name, one]) => [name, () => one(...user())] as const),
  ['a case', () => caseDetailService(...user(), undefined, withPhotos.id)],
  ['a list of photos', () => casePhotoListByCaseId(session(), withPhotos.id)],
  ['a photo', () => downloadPhoto(session(), withPhotos.photos[0]?.id ?? 0)],
  ['the stock of a location', () => locationInventory.downloadInventory(1)],
];

test.each(requests)(
  'does not store a late reply in the database of another customer: %s',
  async (_, request) => {
    await callEngine('removeFile', 'south');
    const change = vi.fn(() => createCustomer('south'));
    meanwhile = change;
    await request().catch(() => undefined);
    expect(change).toHaveBeenCalled();
    const filled = customerTableNames.map((table) => column(`SELECT '${table}' FROM ${table} LIMIT 1`));
    expect((await Promise.all(filled)).flat()).toEqual([]);
  },
);
