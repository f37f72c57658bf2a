/*
 * Runs the sync of the app against a development server and checks which cases it requests,
 * stores, keeps and removes. A test signs a user in, syncs once to fill the database, changes data
 * on the server or prepares a reply with company.dev, and syncs again. The server logs its
 * requests, and requested() reads and clears that log, so tests also call it just to start
 * counting anew. The column updateDetail is the thread through many of the tests: it marks a case
 * whose details still have to be downloaded, and it must survive until they are stored.
 */
import dayjs from 'dayjs';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { refreshView } from '../../src/bl/case/caseView.ts';
import { caseViewSort } from '../../src/bl/case/caseViewSort.ts';
import { knownDays, missingDays } from '../../src/bl/case/knownDays.ts';
import { loadingCaseFromTheServer, manualSync } from '../../src/bl/sync/caseSync.ts';
import { downloader } from '../../src/bl/sync/downloader.ts';
import { downloadItems } from '../../src/bl/sync/items.ts';
import { updateLocalDatabase } from '../../src/bl/sync/updateData.ts';
import { version } from '../../src/core/version.ts';
import { caseDetailFull } from '../../src/database/case/caseDetailFull.ts';
import { caseHeaders } from '../../src/database/case/caseHeaders.ts';
import { executeNonQuery, executeReader } from '../../src/database/commands.ts';
import { createCustomer } from '../../src/database/customerDatabase.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { historyLogin } from '../../src/database/session/historyLogin.ts';
import { defaultPreferences, type Preferences, setUp } from '../../src/database/session/setUp.ts';
import { userVersion } from '../../src/database/session/userVersion.ts';
import { downloadStatus } from '../../src/database/sync/downloadStatus.ts';
import { unfinishedDownloads } from '../../src/database/sync/unfinishedDownloads.ts';
import { usage } from '../../src/database/usage/usage.ts';
import {
  caseHeadersSelectCalendarSchedule,
  syncCaseDetailsCaseHeader,
} from '../../src/synchronization/case/calendarHeadersDownload.ts';
import { caseDetailService } from '../../src/synchronization/case/caseDetailsDownload.ts';
import { type CaseWindow, caseWindow } from '../../src/synchronization/case/caseWindow.ts';
import { addCase, column, emptyTables, removeFullRow } from './caseSample.ts';
import { type Client, openCompany } from './devserverClient.ts';

// These tests only check the downloads.
vi.mock(import('../../src/bl/sync/uploadMarkedCases.ts'), () => ({
  // As nothing is uploaded, cases marked "*" keep their mark during a sync, and tests can compare
  // their rows before and after it.
  uploadMarkedCases: async () => undefined,
}));

const me = 1007;
/**
 * Both users sign in to the company "north", so their rows share one database and can get in each
 * other's way.
 */
const other = 1008;
/** The tables of a case, each with the column for the id of the case. */
const caseTables = {
  caseHeaders: 'id',
  caseDetailFull: 'id',
  assignedKits: 'caseId',
  usage: 'caseId',
  caseNotes: 'caseId',
};

let company: Client;

/**
 * Merges the user into the current session, but replaces the preferences as a whole: what is not
 * passed returns to its default. One test calls it in the middle of a sync to change the user.
 */
function signIn(userId: number, preferences: Partial<Preferences> = {}): void {
  const session = { customer: 'north', userId, sessionId: `S${userId}-1`, timeZone: 'EST' };
  currentSession.save({ ...currentSession.select(), ...session });
  setUp.set({ ...defaultPreferences, ...preferences });
}

/** Returns the user's rows of these cases, by table. */
async function stored(userId: number, ...ids: number[]) {
  const tables = Object.entries(caseTables).map(async ([table, id]) => {
    // The ids travel as one JSON text, since a single parameter cannot hold a list. Table and
    // column names cannot be parameters and come from the constant above.
    const sql = `SELECT * FROM ${table} WHERE userId = ? AND ${id} IN (SELECT value FROM json_each(?))`;
    // A table without matching rows still gets an entry with an empty list, so a comparison of two
    // results also notices rows that were added or lost.
    return [table, await executeReader('customer', sql, [userId, JSON.stringify(ids)])];
  });
  return Object.fromEntries(await Promise.all(tables));
}

const refresh = () => loadingCaseFromTheServer('refresh');
const headers = (userId = me) => column('SELECT id FROM caseHeaders WHERE userId = ? ORDER BY id', userId);
const fullCases = (userId = me) =>
  column('SELECT id FROM caseDetailFull WHERE userId = ? ORDER BY id', userId);
/**
 * Does not filter by user, so it also shows marks that a sync has wrongly set for somebody else.
 */
const flagged = () => column('SELECT id FROM caseHeaders WHERE updateDetail = 1 ORDER BY id');

/** Returns the ids of the cases that the app has requested in full since the last call. */
async function requested(): Promise<number[]> {
  // The log is cleared as a whole, not only for getCaseService, so a later hasSent counts from
  // zero too. One request can name several cases, as in "12,15", which is split into single ids.
  const requests = await company.requests();
  await fetch(`${company.url}/dev/requests`, { method: 'DELETE' });
  const chunks = requests.filter(({ service }) => service === 'getCaseService');
  return chunks.flatMap(({ parameters }) => String(parameters.caseId).split(',').map(Number));
}

/**
 * Waits until the server has logged exactly this number of requests since the log was last
 * cleared. Tests use it to act while a delayed reply is still on its way.
 */
async function hasSent(service: string, times = 1): Promise<void> {
  await vi.waitFor(async () => {
    const requests = await company.requests();
    expect(requests.filter((request) => request.service === service)).toHaveLength(times);
  }, 10_000);
}

beforeAll(async () => {
  company = await openCompany();
});

afterAll(() => company.close());

beforeEach(async () => {
  await company.dev('reset');
  await emptyTables();
  // Clears the log, so that the counts of a test do not include requests of the one before.
  await requested();
});

test('does not change the unsent cases of the user or of another user when a sync downloads newer versions', async () => {
  signIn(me, { caseRangeStart: 1, caseRangeEnd: 5 });
  await refresh();
  const ten = (await headers()) as number[];
  expect(ten).toHaveLength(10);
  const [mine, theirs, ...rest] = ten as [number, number, ...number[]];

  // If the sync stored the case again by mistake, its units could come back and give the mistake
  // away.
  await usage.removeByCaseId(me, mine);
  // The case is marked for download and as unsent at once. The unsent mark must win.
  await caseHeaders.updateCustom(me, mine, { patient: 'changed here', updateDetail: 1, noSave: '*' });
  await addCase(other, theirs, { patient: 'changed by the other', noSave: '*' });
  // A local case with a surgery in 2020 lies far outside the days to keep, so it also tests that
  // the purge spares the cases of other users.
  await addCase(other, 1000, { procDateTime: '2020||01||01||08||00' });
  const unsent = () => Promise.all([stored(me, mine), stored(other, theirs, 1000)]);
  const before = await unsent();
  for (const caseId of ten) await company.dev('touchCase', { caseId });
  await requested();

  await refresh();
  expect(await unsent()).toEqual(before);
  // The case "theirs" is unsent only for the other user, so it is requested for this one. "mine"
  // is left out, as its download could not be stored anyway.
  expect((await requested()).sort()).toEqual([theirs, ...rest].sort());
  expect(await headers()).toEqual(ten);
  // The mark for download stays on "mine", so its newer version is not forgotten while the changes
  // of the user are waiting.
  expect(await flagged()).toEqual([mine]);
  expect((await stored(me, theirs)).caseHeaders[0].patient).not.toBe('changed by the other');
});

test('stores as many cases, kits and kit items as the server counts, and does not request unchanged cases again', async () => {
  signIn(me, { caseDownloads: 'all', caseRangeStart: 20, caseRangeEnd: 20 });
  const texts: string[] = [];
  const outcome = await loadingCaseFromTheServer('refresh', undefined, undefined, ({ progress }) => {
    texts.push(progress);
  });
  expect(outcome).toEqual({ outcome: 'done' });
  // Asks the server to count the same days as the preferences: 20 before today, today, and 20
  // after it.
  const counts = await company.call('getDownloadCountsV4', {
    salesRepId: '0',
    startDate: dayjs().subtract(20, 'day').format('YYYY||MM||DD'),
    endDate: dayjs().add(20, 'day').format('YYYY||MM||DD'),
  });
  const [stored] = await executeReader(
    'customer',
    `SELECT (SELECT count(*) FROM caseDetailFull) AS cases, count(DISTINCT kitId) AS kits, count(*) AS kitItems
    FROM kitItems`,
  );
  expect(stored).toEqual({ cases: counts.cases, kits: counts.kits, kitItems: counts.kitItems });
  expect(texts).toContain(String(counts.cases));
  // The set counts an id once even if it was requested twice. The empty list after the second
  // refresh shows that unchanged cases cost no further request.
  expect(new Set(await requested()).size).toBe(counts.cases);

  await refresh();
  expect(await requested()).toEqual([]);
});

test('downloads a changed case again, and removes a case that the server no longer has, with its kits', async () => {
  signIn(me);
  await refresh();
  const [touched, dropped, ...rest] = (await headers()) as [number, number, ...number[]];
  await company.dev('touchCase', { caseId: touched });
  await company.dev('dropCase', { caseId: dropped });
  await requested();
  await refresh();
  expect(await requested()).toEqual([touched]);
  expect(await headers()).toEqual([touched, ...rest]);
  expect(await stored(me, dropped)).toMatchObject({ caseDetailFull: [], assignedKits: [] });
});

test.each(['mine', 'both'] as const)(
  'refreshes the view that the user has chosen, and keeps its cases, if the preferences only include "%s"',
  async (caseDownloads) => {
    signIn(me, { caseDownloads });
    await refresh();
    const mine = await headers();
    // The chosen view is wider than the preferences, so a sync that only looked at the preferences
    // would take the additional cases for unlisted ones.
    await caseViewSort.set({ sortBy: 'C_procDateTime', viewBy: 'all', isViewChosen: true });
    await refreshView('all');
    const all = (await headers()) as number[];
    expect(all.length).toBeGreaterThan(mine.length);
    // Takes a case that only the wider view contains. Its removal proves that manualSync also asks
    // the server for the list of that view.
    const [dropped] = all.filter((id) => !mine.includes(id));
    await company.dev('dropCase', { caseId: dropped });
    await manualSync();
    const left = all.filter((id) => id !== dropped);
    expect(await fullCases()).toEqual(left);

    // The first request for time stamps gets its normal reply and the next one fails. With only
    // part of the lists known, no case may be removed as unlisted.
    await company.dev('reply', { service: 'getCaseTimestamps', times: 1 });
    await company.dev('reply', { service: 'getCaseTimestamps', status: 500 });
    await expect(manualSync()).rejects.toMatchObject({ number: 1073 });
    expect(await fullCases()).toEqual(left);
  },
);

test('removes old cases only after the new ones are downloaded, and keeps the kits of the chosen days', async () => {
  // These days begin after the end of the preferences, which is two days from now, so the range
  // brings cases that the first refresh did not store.
  const range = [dayjs().add(12, 'day'), dayjs().add(16, 'day')] as const;
  const refreshRange = () => loadingCaseFromTheServer('daterange', ...range);
  signIn(me, { caseRangeEnd: 2 });
  await refresh();
  const near = await headers();
  // This case exists only on the device and is old enough to be purged. It shows when the purge
  // happens: not after the failed sync, but after the successful one.
  await addCase(me, 5001, { procDateTime: '2020||01||01||08||00' });

  await company.dev('reply', { service: 'getCaseTimestamps', status: 500 });
  await expect(refreshRange()).rejects.toMatchObject({ number: 1074 });
  expect(await headers()).toEqual([...(near as number[]), 5001]);

  await refreshRange();
  const all = (await headers()) as number[];
  expect(all).not.toContain(5001);
  expect(all.length).toBeGreaterThan(near.length);
  const kits = () => column('SELECT DISTINCT kitId FROM kitItems ORDER BY kitId');
  // The second run must neither lose nor add kits: deleting the old kit items of the chosen days
  // is only right if the new ones follow.
  const before = await kits();
  await refreshRange();
  expect(await kits()).toEqual(before);
});

test('stores the headers of a week for the calendar, and does not change the cases that the device has', async () => {
  signIn(me);
  await refresh();
  const [same, moved] = (await headers()) as [number, number];
  const onServer = company.company.sample.cases.get(moved);
  const before = await stored(me, same, moved);
  await company.dev('touchCase', { caseId: moved });
  // The first 12 characters are the day, as in "2030||03||06", so the surgery moves to 21:30 of
  // the same day and remains within the week.
  Object.assign(onServer ?? {}, {
    surgeryTime: `${onServer?.surgeryTime.slice(0, 12)}||21||30`,
    hospitalId: 3,
  });
  const week = caseWindow(caseWindow().start, dayjs().add(13, 'day'));
  const schedule = await caseHeadersSelectCalendarSchedule('north', me, 'S1007-1', 'mine', week);
  await syncCaseDetailsCaseHeader('north', me, schedule);
  expect(await headers()).toEqual(schedule.map(({ id }) => id).sort());
  // The header of the changed case is not overwritten but only marked, because new values in the
  // header would no longer match the old full row.
  expect(await flagged()).toEqual([moved]);
  // Takes the mark away again, so that the comparison shows that it was the only change to the two
  // cases.
  await caseHeaders.changeUpdateDetail(me, moved, 0);
  expect(await stored(me, same, moved)).toEqual(before);

  await refresh();
  const hospitals =
    'SELECT hospitalID FROM caseHeaders WHERE id = ?1 UNION ALL SELECT hospitalID FROM caseDetailFull WHERE id = ?1';
  // The full download brings the new hospital into both tables at once. The refresh after it
  // requests nothing, so the mark and the time stamps are settled.
  expect(await column(hospitals, moved)).toEqual([3, 3]);
  await requested();
  await refresh();
  expect(await requested()).toEqual([]);
});

// An incomplete reply with status 200 is harder to notice than an error. Taken literally, an empty
// list of time stamps would mean that the server has no cases and that all of them are to be
// removed.
test.each([
  ['no time stamps', 'getCaseTimestamps', []],
  ['time stamps without the ids of cases', 'getCaseTimestamps', [{}]],
  ['time stamps without headers', 'getCaseHeadersSchedule', []],
  ['no details of a listed case', 'getCaseService', []],
])('removes no case if the server sends %s', async (_, service, body) => {
  signIn(me);
  await refresh();
  const before = (await fullCases()) as number[];
  // Without a changed case the sync would not call getCaseService, and the last entry of the table
  // would test nothing.
  await company.dev('touchCase', { caseId: before[0] });
  await company.dev('reply', { service, body });
  // Whether the sync fails or not is left open here; only the stored cases matter.
  await refresh().catch(() => undefined);
  expect(await fullCases()).toEqual(before);
});

test('marks the missing cases if the connection is cut, and downloads only these in the next sync', async () => {
  signIn(me, { caseDownloads: 'all', caseRangeStart: 20, caseRangeEnd: 20 });
  await company.dev('reply', { service: 'getCaseService', drop: 'after' });
  await expect(refresh()).rejects.toMatchObject({ name: 'NumberedError', number: 1073 });
  const missing = (await flagged()) as number[];
  // The lost reply was for ten cases. The other replies were stored, so one cut connection does
  // not cost the whole download.
  expect(missing).toHaveLength(10);
  // Each case with a header either has its full row or is still marked, so none is lost without a
  // trace.
  expect(new Set([...missing, ...(await fullCases())])).toEqual(new Set(await headers()));
  await requested();
  await refresh();
  expect(await requested()).toEqual(missing);
  expect(await fullCases()).toEqual(await headers());
  expect(await column('SELECT DISTINCT kitId FROM kitItems ORDER BY kitId')).toEqual(
    await column('SELECT DISTINCT id FROM assignedKits ORDER BY id'),
  );
});

test('continues a download at the next start if the phone has closed the app between two cases', async () => {
  signIn(me, { caseRangeStart: 20, caseRangeEnd: 20 });
  // Close the app before the reply with the last cases arrives.
  await company.dev('reply', { service: 'getCaseService', times: 1 });
  // The first reply arrives normally and the second one two seconds late. In between, exactly the
  // ten cases of the first reply are stored.
  await company.dev('reply', { service: 'getCaseService', delay: 2 });
  const killed = refresh();
  // The promise rejects while the test is waiting for something else. This handler keeps that from
  // counting as an unhandled rejection, and the later check on the promise itself still sees the
  // error.
  killed.catch(() => undefined);
  await vi.waitFor(async () => expect(await fullCases()).toHaveLength(10), { timeout: 5000 });
  const missing = await flagged();
  // Opening the database of another company stands for closing the app: the running sync loses the
  // database it was writing to.
  await createCustomer('south');
  // The late reply must not be stored in the database of another company.
  await expect(killed).rejects.toMatchObject({ number: 1073 });
  expect(await column('SELECT id FROM caseDetailFull')).toEqual([]);

  // Opens the existing database again with its rows, so the marks are all that the next start
  // needs to know what is missing.
  await createCustomer('north');
  expect(await flagged()).toEqual(missing);
  await requested();
  await refresh();
  expect(await requested()).toEqual(missing);
  expect(await fullCases()).toEqual(await headers());
});

test('keeps a case as the user has saved it if an older version arrives after the save', async () => {
  signIn(me);
  await refresh();
  const [saved, ...rest] = (await headers()) as [number, ...number[]];
  // caseDetailService works through the marked cases, so marking them replaces the first steps of
  // a sync.
  for (const id of [saved, ...rest]) await caseHeaders.changeUpdateDetail(me, id, 1);
  await executeNonQuery('customer', 'UPDATE caseDetailFull SET lastModifiedTimeStamp = 1000');
  await requested();
  await company.dev('reply', { service: 'getCaseService', delay: 0.5 });
  const download = caseDetailService('north', me, 's');
  // The save must fall between request and reply. Saved any earlier, the case would not be in
  // conflict with the download.
  await hasSent('getCaseService');
  // Simulate a save on line, which leaves no mark "*".
  await caseDetailFull.updateById(me, saved, { po: 'typed' });
  await download;
  expect(await caseDetailFull.select(me, saved)).toMatchObject({ po: 'typed' });
  // The outdated reply was thrown away only for the saved case, which keeps its mark and is loaded
  // again later. The marks of the others are gone, as they were stored.
  expect(await flagged()).toEqual([saved]);
});

test('ends a sync when another user signs in, so that it does not use the preferences of that user', async () => {
  signIn(me);
  await refresh();
  const before = await stored(me, ...((await headers()) as number[]));
  await company.dev('reply', { service: 'getSalesRepsV4', delay: 0.5 });
  const run = refresh();
  run.catch(() => undefined);
  // The first refresh has already logged one such request, so the second is the one of the running
  // sync.
  await hasSent('getSalesRepsV4', 2);
  // The new user has another choice of cases. If the old sync went on, it would fetch the list of
  // that choice and could remove cases of the first user.
  signIn(other, { caseDownloads: 'coverageRep' });
  await expect(run).rejects.toThrow();
  expect(await stored(me, ...((await headers()) as number[]))).toEqual(before);
});

test('does not store the list of representatives in the database of another company', async () => {
  signIn(me);
  await company.dev('reply', { service: 'getSalesRepsV4', delay: 0.5 });
  const run = refresh();
  run.catch(() => undefined);
  await hasSent('getSalesRepsV4');
  // The reply is still on its way when the database changes. Storing it now would put the
  // representatives of "north" into "south".
  await createCustomer('south');
  await expect(run).rejects.toMatchObject({ number: 1074 });
  expect(await column('SELECT * FROM salesReps')).toEqual([]);
});

test('keeps the old rows of a case that cannot be stored completely, and stores the other cases of the reply', async () => {
  signIn(me);
  await refresh();
  const [broken, ...rest] = (await headers()) as [number, ...number[]];
  const before = await stored(me, broken);
  const ids = [broken, ...rest].join(',');
  // Starts from a genuine reply and damages a single entry, so that the other cases can be stored
  // normally.
  const reply = await company.call('getCaseService', { caseId: ids });
  const wrong = reply.find((entry: { caseServiceEntityWS: { id: number } }) => {
    return entry.caseServiceEntityWS.id === broken;
  });
  // An item without a quantity cannot be stored. The error happens when most rows are already written.
  wrong.caseRequestedInventoryWS = [{ caseId: broken, inventoryItemId: 1, catNum: 'A' }];
  for (const id of [broken, ...rest]) await caseHeaders.changeUpdateDetail(me, id, 1);
  await company.dev('reply', { service: 'getCaseService', body: reply });
  // The returned list contains the broken case too, so it does not tell what was stored. The
  // remaining mark does.
  expect(await caseDetailService('north', me, 's')).toContain(broken);
  expect(await flagged()).toEqual([broken]);
  // The header rows are left out of the comparison, because marking the case has changed
  // updateDetail there.
  expect({ ...(await stored(me, broken)), caseHeaders: [] }).toEqual({ ...before, caseHeaders: [] });

  await company.dev('reply', { service: 'getCaseService', body: [wrong] });
  // When one case is requested by its id, the database error reaches the caller instead of only
  // leaving the mark.
  await expect(caseDetailService('north', me, 's', undefined, broken)).rejects.toThrow('NOT NULL');
});

test("does not change a user's cases when another user downloads the same cases", async () => {
  signIn(me, { caseDownloads: 'both' });
  await refresh();
  const before = await stored(me, ...((await headers()) as number[]));
  signIn(other, { caseDownloads: 'both' });
  await refresh();
  // Without cases of the second user, the comparison below would prove nothing.
  expect((await headers(other)).length).toBeGreaterThan(0);
  expect(await stored(me, ...((await headers()) as number[]))).toEqual(before);
});

test('downloads a single case on request, without the other cases that are marked for download', async () => {
  signIn(me);
  await refresh();
  const [named, flaggedCase] = (await headers()) as [number, number];
  // The case loses its full row but gets no mark, so it can only be downloaded because its id is
  // passed.
  await removeFullRow(me, named);
  await caseHeaders.changeUpdateDetail(me, flaggedCase, 1);
  await requested();
  expect(await caseDetailService('north', me, 's', undefined, named)).toEqual([named]);
  expect(await requested()).toEqual([named]);
  // The marked case is neither requested nor cleared by the download of the single one, and waits
  // for the next sync.
  expect(await flagged()).toEqual([flaggedCase]);
  expect(await caseDetailFull.select(me, named)).toMatchObject({ id: named });
});

test('does not download cases after a sign-in if the download list must first download other data', async () => {
  signIn(me);
  const signedIn = async () => (await loadingCaseFromTheServer('loadingCaseFromTheServer')).outcome;
  // A new session without any finished download gives "resetAll": the download list has to run
  // first, and no case is requested.
  await historyLogin.save(me, 's1');
  expect(await signedIn()).toBe('resetAll');
  // The app was closed before the download list has started, or the user has left the list.
  await historyLogin.save(me, 's2');
  await downloadStatus.end(me);
  expect(await signedIn()).toBe('unsuccessful');
  expect(await requested()).toEqual([]);

  // Only the saved version together with the ended status counts as a complete download. Then the
  // same sign-in loads the cases.
  await userVersion.save(me, version);
  await downloadStatus.end(me);
  await historyLogin.save(me, 's3');
  expect(await signedIn()).toBe('done');
  expect((await headers()).length).toBeGreaterThan(0);
});

test('remembers for which days and which view all cases were downloaded', async () => {
  signIn(me, { caseRangeStart: 1, caseRangeEnd: 1 });
  const inDays = (first: number, last = first) =>
    caseWindow(dayjs().add(first, 'day'), dayjs().add(last, 'day'));
  // Gives the missing days as offsets from today, so [-1, 1] means yesterday to tomorrow, or
  // undefined if none is missing.
  const missing = async (viewBy: string, days?: CaseWindow) => {
    const known = await knownDays.read({ viewBy, isViewChosen: true }, days);
    const found = missingDays(known, known.days);
    return found && [found.start, found.end].map((day) => day.diff(dayjs().startOf('day'), 'day'));
  };
  expect(await missing(String(me))).toEqual([-1, 1]);
  await refresh();
  expect(await missing(String(me))).toBeUndefined();
  // Days -1 to 1 are known, so of the requested days 1 to 4 only 2 to 4 remain.
  expect(await missing(String(me), inDays(1, 4))).toEqual([2, 4]);
  // Days are remembered for each view separately: the download for one view says nothing about the
  // cases of another.
  expect(await missing('scheduled')).toEqual([-1, 1]);

  // A sync of another day also downloads the cases for the view that the user has chosen.
  await caseViewSort.set({ sortBy: 'C_procDateTime', viewBy: 'scheduled', isViewChosen: true });
  const later = inDays(3);
  await loadingCaseFromTheServer('refresh', later.start, later.end);
  // Day 3 is known by now, but the answer is a single range from the first to the last missing day
  // and so includes it.
  expect(await missing(String(me), inDays(1, 4))).toEqual([2, 4]);
  expect(await missing('scheduled', inDays(3))).toBeUndefined();
  expect((await company.requests()).map(({ parameters }) => parameters.salesRepID)).toContain('-1');
  // The purge keeps only the days of the preferences.
  await refresh();
  expect(await missing(String(me), inDays(3))).toEqual([3, 3]);
  expect(await missing(String(me))).toBeUndefined();

  // The user chooses more days before the server has answered.
  const refreshing = refreshView(String(me));
  // The running download still covers only the days up to 1. Recording the new end as known would
  // hide that days 2 and 3 were never loaded.
  setUp.change({ caseRangeEnd: 3 });
  await refreshing;
  expect(await missing(String(me))).toEqual([2, 3]);
});

test('keeps the old data until the new data are downloaded, if the user requests all data again', async () => {
  signIn(me);
  await refresh();
  await userVersion.save(me, version);
  const sessions = ['s1', 's2', 's3'];
  for (const session of sessions) await historyLogin.save(me, session);
  const before = await headers();
  // Requests all data anew. The old rows must stay until replacements arrive, as the headers are
  // compared after the download was abandoned.
  await updateLocalDatabase();
  const signedIn = async () => (await loadingCaseFromTheServer('loadingCaseFromTheServer')).outcome;
  expect(await signedIn()).toBe('resetAll');
  // The user leaves the page before anything is downloaded.
  downloader.cleanup();
  expect(await headers()).toEqual(before);
  // A further sign-in does not start the reset over. It reports the unfinished download, and the
  // whole list of items is still open.
  await historyLogin.save(me, 's4');
  expect(await signedIn()).toBe('unsuccessful');
  expect(unfinishedDownloads.get(currentSession.select())).toHaveLength(downloadItems.length);
});

test.each([
  ['getSalesRepsV4', 1113],
  ['getWarehousesV4', 1110],
])('downloads the cases even if %s fails, and reports error %i', async (service, number) => {
  signIn(me);
  await company.dev('reply', { service, status: 500 });
  // The failed list is reported beside the outcome "done" instead of being thrown, since the cases
  // can be stored without it.
  expect(await refresh()).toMatchObject({ outcome: 'done', listError: { number } });
  expect((await fullCases()).length).toBeGreaterThan(0);
});

test.each([
  ['getCaseTimestamps', 1074],
  ['getCaseService', 1073],
])('ends the sync if %s fails, and reports error %i', async (service, number) => {
  signIn(me);
  // The reply sets no error status, so the fault text in its body must be enough to fail. It is
  // given several times, so that a repeated request does not succeed.
  await company.dev('reply', { service, times: 6, body: { faultstring: 'Out of order' } });
  await expect(refresh()).rejects.toMatchObject({ name: 'NumberedError', number });
});

test('keeps the old kit items until the new ones are downloaded', async () => {
  signIn(me);
  await refresh();
  const before = await column('SELECT id FROM kitItems ORDER BY id');
  await company.dev('reply', { service: 'getKitItemsV4', times: 26, status: 500 });
  await expect(refresh()).rejects.toMatchObject({ number: 1072 });
  // The same ids must still be there, so the old items may not be deleted before the download of
  // the new ones has succeeded.
  expect(await column('SELECT id FROM kitItems ORDER BY id')).toEqual(before);
});
