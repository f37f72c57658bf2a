/** Tests replies to a download that the user has given up, because the server was silent for too long. */
import { expect, test, vi } from 'vitest';
import type { SurgicalCase } from '../../devserver/data/surgicalCase.ts';
import { manualSync } from '../../src/bl/sync/caseSync.ts';
import { compareCounts } from '../../src/bl/sync/compareCounts.ts';
import { downloader } from '../../src/bl/sync/downloader.ts';
import { column } from './caseSample.ts';
import { company, startEmpty } from './emptyDevice.ts';

startEmpty();

const download = (...ids: string[]) => downloader.download(ids, () => undefined);

/** Gives up the download `run`, and then runs `meanwhile` before the service's first reply to `run` reaches the app. */
async function overtake(service: string, run: () => Promise<unknown>, meanwhile: () => Promise<unknown>) {
  const { fetch } = globalThis;
  let isOver = () => {};
  const end = new Promise<void>((resolve) => {
    isOver = resolve;
  });
  const held = vi.fn();
  vi.stubGlobal('fetch', async (url: string, options: RequestInit) => {
    const answer = await fetch(url, options);
    if (held.mock.calls.length === 0 && String(options.body).includes(service)) {
      held();
      await end;
    }
    return answer;
  });
  const late = run();
  await vi.waitFor(() => expect(held).toHaveBeenCalled(), 10_000);
  downloader.giveUp();
  await meanwhile();
  isOver();
  await late;
  vi.stubGlobal('fetch', fetch);
}

/** The office assigns another case to the user, who then taps Case Sync. */
async function syncNewCase(one: SurgicalCase): Promise<void> {
  one.isHidden = false;
  await company.dev('touchCase', { caseId: one.id });
  await manualSync();
}

test.each([
  ['getCaseHeadersSchedule', () => download('downloadItemCases')],
  ['getKitItemsV4', () => download('downloadItemKits')],
  ['getKitItemsV4', manualSync],
])('keeps a case and its kits if they were downloaded before the late reply of %s', async (service, run) => {
  const added = company.company.sample.cases.get(2101) as SurgicalCase;
  added.isHidden = true;
  await compareCounts(() => true);
  await download('downloadItemCases', 'downloadItemKits');
  await overtake(service, run, () => syncNewCase(added));
  expect(await column('SELECT id FROM caseHeaders WHERE id = 2101')).toEqual([2101]);
  const items = 'SELECT id FROM kitItems WHERE kitId IN (SELECT id FROM assignedKits WHERE caseId = 2101)';
  expect((await column(items)).length).toBeGreaterThan(0);
});

test('stores a list only once if the first of two downloads ends last', async () => {
  await compareCounts(() => true);
  const run = () => download('downloadItemGtins');
  await overtake('getUserCatalogGtinsV4', run, run);
  expect(await column('SELECT count(*) FROM gtinToInventoryItem')).toEqual([
    company.company.sample.gtins.length,
  ]);
});
