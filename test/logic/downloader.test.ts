/** Downloads lists from the sample company to a new device. */
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { readLoginReply } from '../../src/bl/session/loginRecord.ts';
import { openSession } from '../../src/bl/session/session.ts';
import { compareCounts } from '../../src/bl/sync/compareCounts.ts';
import { downloader } from '../../src/bl/sync/downloader.ts';
import { downloadList } from '../../src/bl/sync/downloadList.ts';
import { downloadItems } from '../../src/bl/sync/items.ts';
import { noteRequest, requestsAtOnce } from '../../src/core/connections.ts';
import { assignedKits } from '../../src/database/case/assignedKits.ts';
import { caseHeaders } from '../../src/database/case/caseHeaders.ts';
import { KitItems } from '../../src/database/case/KitItems.ts';
import { hospitals } from '../../src/database/lists/hospitals.ts';
import { type LoginRecord, login } from '../../src/database/session/login.ts';
import { defaultPreferences, setUp } from '../../src/database/session/setUp.ts';
import { downloadStatus } from '../../src/database/sync/downloadStatus.ts';
import { localEntries } from '../../src/platform/localStorage.ts';
import { addCase, emptyTables } from './caseSample.ts';
import { type Client, openCompany } from './devserverClient.ts';

const me = 1007;
const onFailure = vi.fn();
let company: Client;
let user: LoginRecord;

const compare = () => compareCounts(() => true);
const run = (ids: readonly string[] = downloadList.marked) => downloader.download(ids, onFailure);
const states = (...ids: string[]) =>
  ids.map((id) => `${downloadList.get(id).state}${downloadList.get(id).isMarked ? ', marked' : ''}`);

function chooseMode(mode: 'parallel' | 'oneByOne'): void {
  localEntries.setItem('parallelDownloadSetting', String(mode === 'parallel'));
  localEntries.setItem('parallelLoadingEnabled', '1');
}

/** Marks the lists that differ from the server, as the download page does. */
async function open(): Promise<void> {
  downloadList.change(downloadList.marked, { isMarked: false });
  await compare();
}

beforeAll(async () => {
  company = await openCompany();
  user = readLoginReply(await company.call('login', { username: 'rep7~1027', password: 'Secret12' }), [
    'north',
  ]);
  openSession(user, 'rep7');
  setUp.set(defaultPreferences);
});

afterAll(() => company.close());

beforeEach(async () => {
  await company.dev('reset');
  await login.save(user);
  onFailure.mockClear();
  localEntries.removeItem('unfinishedDownloads');
  localEntries.removeItem('lastSync');
});

test.each(['parallel', 'oneByOne'] as const)(
  'downloads all lists to a new device in the mode "%s"',
  async (mode) => {
    await emptyTables();
    chooseMode(mode);
    await open();
    expect(downloadList.marked).toHaveLength(20);
    const [first, second] = [run(), run()];
    expect(await second).toBe('notStarted');
    expect(await downloadStatus.isDownloadUnfinished(me)).toBe(true);
    expect(await first).toBe('complete');
    expect(onFailure).not.toHaveBeenCalled();
    expect(downloadList.get('downloadItemKits').local).toMatch(/^[1-9]\d* \([1-9]\d*\)$/);
    expect(await downloadStatus.isDownloadUnfinished(me)).toBe(false);
    expect(Number(localEntries.getItem('lastSync'))).toBeGreaterThan(0);
    await open();
    expect(downloadList.marked).toEqual([]);
  },
);

test('ends a download "one by one" after a failure, and marks the missing lists again', async () => {
  chooseMode('oneByOne');
  const stored = await hospitals.select(me);
  await company.dev('reply', { service: 'getHospitalsV4', drop: true });
  const ids = ['downloadItemSalesReps', 'downloadItemHospitals', 'downloadItemProcedures'];
  downloadList.change(ids, { isMarked: true });
  expect(await run()).toBe('failed');
  expect(onFailure).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ number: 1116 }));
  expect(states(...ids)).toEqual(['done', 'failed, marked', 'idle, marked']);
  expect(await hospitals.select(me)).toEqual(stored);
  expect(await downloadStatus.isDownloadUnfinished(me)).toBe(true);
  expect(downloadList.isDownloading).toBe(false);

  await open();
  expect(downloadList.marked).toEqual(ids.slice(1));
  // All counts agree, but the procedures are still missing after the failure.
  expect(await run(['downloadItemHospitals'])).toBe('incomplete');
  expect(localEntries.getItem('lastSync')).toBeNull();
  expect(await run(['downloadItemProcedures'])).toBe('complete');
});

test('downloads a failed list after all other lists, so that a second failure does not stop the others', async () => {
  chooseMode('oneByOne');
  await company.dev('reply', { service: 'getHospitalsV4', status: 500, times: 2 });
  const ids = ['downloadItemHospitals', 'downloadItemProcedures'];
  expect(await run(ids)).toBe('failed');
  expect(await run(ids)).toBe('failed');
  expect(states(...ids)).toEqual(['failed', 'done']);
});

test('continues a parallel download after a failure, and reports only one failure', async () => {
  chooseMode('parallel');
  for (const service of ['getUserCatalogGtinsV4', 'getHospitalsV4']) {
    await company.dev('reply', { service, drop: true });
  }
  const ids = [
    'downloadItemSalesReps',
    'downloadItemHospitals',
    'downloadItemProcedures',
    'downloadItemGtins',
  ];
  expect(await run(ids)).toBe('failed');
  expect(states(...ids)).toEqual(
    ['done', 'failed', 'done', 'failed'].map((state) => expect.stringContaining(state)),
  );
  expect(onFailure).toHaveBeenCalledOnce();
});

test('requests a label file in a parallel download only when the browser can send the request at once', async () => {
  chooseMode('parallel');
  await open();
  const { fetch } = globalThis;
  onTestFinished(() => void vi.stubGlobal('fetch', fetch));
  let openRequests = 0;
  const openBefore: number[] = [];
  vi.stubGlobal('fetch', async (url: string, options: RequestInit) => {
    if (url.endsWith('.properties')) openBefore.push(openRequests);
    openRequests++;
    try {
      const answer = await fetch(url, options);
      return new Response(await answer.arrayBuffer(), answer);
    } finally {
      openRequests--;
    }
  });
  expect(await run(downloadItems.map(({ id }) => id))).toBe('complete');
  expect(openBefore.length).toBeGreaterThan(0);
  // A browser sends at most six requests at the same time.
  expect(Math.max(...openBefore)).toBeLessThan(6);
});

test('requests a label file although the requests of a download that the user has given up are still open', async () => {
  for (let request = 0; request < requestsAtOnce; request++) noteRequest();
  downloader.giveUp();
  await run(['downloadLanguage']);
  expect(states('downloadLanguage')).toEqual([expect.stringContaining('done')]);
});

test('reports a server as silent after 30 seconds, even if a list fails at this moment', async () => {
  const { fetch } = globalThis;
  onTestFinished(() => {
    vi.stubGlobal('fetch', fetch);
    vi.restoreAllMocks();
  });
  let loseConnection = () => {};
  const silence = new Promise<never>((_, reject) => {
    loseConnection = () => reject(new TypeError('The connection is lost.'));
  });
  const request = vi.fn(() => silence);
  vi.stubGlobal('fetch', request);
  const outcome = run(['downloadItemHospitals']);
  await vi.waitFor(() => expect(request).toHaveBeenCalled());
  expect(downloader.isSilent()).toBe(false);
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 31_000);
  loseConnection();
  expect(await outcome).toBe('failed');
  expect(downloader.isSilent()).toBe(true);
});

test('continues the interrupted download of a long list, and repeats all of it if the counts differ', async () => {
  await open();
  const batch = { hasMore: true, gtinWSes: [{ gtin: 'a', inventoryItemId: 1 }] };
  await company.dev('reply', { service: 'getUserCatalogGtinsV4', body: batch });
  await company.dev('reply', { service: 'getUserCatalogGtinsV4', drop: true });
  expect(await run(['downloadItemGtins'])).toBe('failed');
  expect(await run(['downloadItemGtins'])).toBe('incomplete');
  expect(await run()).toBe('complete');
  const requests = (await company.requests()).filter(({ service }) => service === 'getUserCatalogGtinsV4');
  expect(requests.map(({ parameters }) => parameters.batchNumber)).toEqual(['1', '2', '2', '1']);
});

test('keeps a list marked until the count on the device agrees with the count on the server', async () => {
  await company.dev('raiseCount', { field: 'coverageReps' });
  await open();
  expect(downloadList.marked).toEqual(['downloadItemCoverageReps']);
  expect(await run()).toBe('incomplete');
  expect(downloadList.marked).toEqual(['downloadItemCoverageReps']);
  await company.dev('raiseCount', { field: 'coverageReps', by: 0 });
  expect(await run()).toBe('complete');

  await company.dev('reply', { service: 'getDownloadCountsV4', status: 500 });
  await expect(compare()).rejects.toMatchObject({ number: 1141 });
  expect(downloadList.isComparing).toBe(false);
});

test('completes the download of the cases even if the device has a new, unsent case', async () => {
  await addCase(me, 1000, { noSave: '*' });
  await open();
  expect(downloadList.marked).toEqual([]);
  expect(await run(['downloadItemCases'])).toBe('complete');
});

test('treats cases and kits as complete, whether or not the server counts the unsent cases', async () => {
  const [downloaded = 0] = (await caseHeaders.select(me)).map(({ id }) => id);
  await caseHeaders.updateNoSave(me, downloaded, downloaded, '*');
  const kit = { id: 1, name: 'Kit', locationId: 1, statusId: 1, caseKitInstanceStatusId: 1 };
  const item = { id: 1, kitId: 1, catNum: 'A', desc: '', lotCode: '', listPrice: 1, currencyCode: 'USD' };
  // Case 1000 is new. Case 9001 is on the server, but not on one of the downloaded days.
  for (const id of [1000, 9001]) {
    await addCase(me, id, { noSave: '*' });
    await assignedKits.saveMultiple(me, id, [kit]);
  }
  await KitItems.saveMultiple(me, [{ ...item, statusCode: 1, rfid: '' }]);
  await open();
  expect(downloadList.marked).toEqual([]);
  expect(await run(['downloadItemKits'])).toBe('complete');
  await company.dev('raiseCount', { field: 'cases', by: 2 });
  await open();
  expect(downloadList.marked).toEqual(['downloadItemCases']);
});

test('marks the missing lists also off line, when there are no counts from the server', async () => {
  setUp.change({ appMode: 'offLine' });
  localEntries.setItem('unfinishedDownloads', JSON.stringify({ [`north/${me}`]: ['downloadItemCatalog'] }));
  expect(await compare()).toBe(false);
  expect(downloadList.marked).toContain('downloadItemCatalog');
  setUp.change({ appMode: 'onLine' });
});

test('deletes the cases from the device if the server has no case of the user any more', async () => {
  for (const { id, noSave } of await caseHeaders.select(me)) {
    if (noSave === '*') await caseHeaders.updateNoSave(me, id, id, '');
  }
  await open();
  expect(await run(['downloadItemCases'])).toBe('complete');
  const cases = [...company.company.sample.cases.values()];
  const [moved] = cases.filter(({ salesRepId }) => salesRepId === me);
  for (const one of cases) Object.assign(one, one === moved ? { salesRepId: 1008 } : { isHidden: true });
  await open();
  expect(downloadList.marked).toContain('downloadItemCases');
  expect(await run(['downloadItemCases'])).toBe('complete');
  await open();
  expect(downloadList.marked).not.toContain('downloadItemCases');
});
