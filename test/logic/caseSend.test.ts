import dayjs from 'dayjs';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { SurgicalCase } from '../../devserver/data/surgicalCase.ts';
import { chooseProcedure } from '../../src/bl/case/caseChoices.ts';
import { acceptSignature } from '../../src/bl/case/caseSignatures.ts';
import { downloadCase } from '../../src/bl/case/downloadCase.ts';
import { changeCase, currentCase, type OpenCase } from '../../src/bl/case/openCase.ts';
import { openStoredCase } from '../../src/bl/case/openStoredCase.ts';
import { revertCase } from '../../src/bl/case/revertCase.ts';
import { saveCase } from '../../src/bl/case/saveCase.ts';
import { onScreen } from '../../src/bl/onScreen.ts';
import { loadingCaseFromTheServer } from '../../src/bl/sync/caseSync.ts';
import { uploadMarkedCases } from '../../src/bl/sync/uploadMarkedCases.ts';
import { insertUsage, removeByIds, type UsageEntry } from '../../src/bl/usage/usage.ts';
import { executeNonQuery, executeReader } from '../../src/database/commands.ts';
import { callEngine } from '../../src/database/connection.ts';
import { createCustomer } from '../../src/database/customerDatabase.ts';
import { physiciansPreference } from '../../src/database/lists/physiciansPreference.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { defaultPreferences, setUp } from '../../src/database/session/setUp.ts';
import { usage } from '../../src/database/usage/usage.ts';
import { localEntries } from '../../src/platform/localStorage.ts';
import { caseDetailService } from '../../src/synchronization/case/caseDetailsDownload.ts';
import { countSteps, death } from './appDeath.ts';
import { addCase, column, emptyTables, unit } from './caseSample.ts';
import { type Client, openClient } from './devserverClient.ts';
import { sendMarked } from './nextDevice.ts';

vi.mock(import('../../src/core/timeLimit.ts'), { spy: true });
vi.mock(import('../../src/core/pause.ts'), () => ({ pause: async () => undefined }));

/** The app's clock. A new case without an answer is sent again only after two minutes. */
const clock = { time: 0 };
const passTwoMinutes = () => {
  clock.time += 120_000;
};
vi.mock(import('../../src/core/uptime.ts'), () => ({ uptime: () => clock.time }));
vi.mock(import('../../src/platform/signaturePicture.ts'), () => ({ signaturePicture: async () => 'aGlz' }));
vi.mock(import('../../src/core/dialogs.ts'), () => ({
  alert: vi.fn(async () => true),
  showError: vi.fn(async () => true),
}));
vi.mock(import('../../src/database/connection.ts'), async (load) => {
  const connection = await load();
  return { ...connection, callEngine: vi.fn(connection.callEngine) as never };
});

const me = 1007;
const other = 1008;
const session = () => currentSession.select();

let company: Client;

function signIn(userId = me, appMode: 'onLine' | 'offLine' = 'onLine'): void {
  const record = { customer: 'north', userId, sessionId: `S${userId}-1`, timeZone: 'EST' };
  currentSession.save({ ...session(), ...record });
  setUp.set({ ...defaultPreferences, appMode });
}

const onServer = (condition: (one: SurgicalCase) => boolean) =>
  [...company.company.sample.cases.values()].filter(condition);

async function open(caseId: number): Promise<OpenCase> {
  const openCase = await openStoredCase(caseId);
  if (!openCase) throw new Error(`No case ${caseId}.`);
  return openCase;
}

/** Downloads a case that has usage, and opens it. */
async function download(userId = me): Promise<OpenCase> {
  const [found] = onServer((one) => one.salesRepId === me && one.usageStatus === 1 && one.usage.length > 0);
  const { customer, sessionId } = session();
  await caseDetailService(customer, userId, sessionId, undefined, found?.id ?? 0);
  return open(found?.id ?? 0);
}

const screw: UsageEntry = { ...unit, catalog: 'vpk-f01', inventoryLoc: 3921, shipTo: 3921 };

/** Returns marks, texts and numbers of units of the user's cases on the device. */
async function local(userId = me) {
  const sql = `
    SELECT h.id, h.noSave, h.notes, f.po, f.noSave AS sent,
      (SELECT count(*) FROM usage WHERE userId = h.userId AND caseId = h.id) AS units,
      (SELECT count(*) FROM usage WHERE userId = h.userId AND caseId = h.id AND committedToServer = 0) AS unsentUnits
    FROM caseHeaders h LEFT JOIN caseDetailFull f ON f.userId = h.userId AND f.id = h.id
    WHERE h.userId = ? ORDER BY h.id`;
  return executeReader('customer', sql, [userId]);
}

/** The server refuses all requests that contain this text, unless the text is empty. */
let rejected = '';

beforeAll(async () => {
  company = await openClient();
  const { fetch } = globalThis;
  vi.stubGlobal('fetch', async (url: string, options: RequestInit) =>
    rejected && decodeURIComponent(String(options?.body)).includes(rejected)
      ? Response.json({ faultstring: 'Out of order' })
      : fetch(new URL(url || '/proxy', company.url), options),
  );
  countSteps(callEngine);
});

afterAll(() => company.close());

beforeEach(async () => {
  death.left = Number.POSITIVE_INFINITY;
  rejected = '';
  await company.dev('reset');
  await emptyTables();
  signIn();
});

/** Begins a new case, the only case with a surgery on 2031-05-06. */
async function begin(): Promise<OpenCase> {
  const like = await download();
  const record = {
    ...like.record,
    surgeryDate: '2031-05-06',
    caseStatusID: 1,
    notes: 'Bring the long stems',
    manufacturerCaseId: '0',
    loanerBankRequest: {
      shipToAddressId: 3921,
      attention: 'Ruth',
      arriveByDate: '2031||05||01||00||00',
      shippingMethodId: 71,
      productSystemIds: like.record.productSystems.map(({ id }) => id).join('||'),
    },
    shippingInstructions: { attention: 'Ann' },
    isRevisionSurgery: true,
    manufRevised: { id: 2, name: '' },
  };
  return { ...like, id: 0, record, original: record, usageStatus: 0, assignedProdSystems: '' };
}

/** Checks that the server has exactly one case with the note and all units. */
async function expectAllSent(units: number): Promise<void> {
  const rows = await local();
  expect(rows.filter(({ id, noSave, sent }) => Number(id) < 2000 || noSave !== '' || sent)).toEqual([]);
  expect(rows.map(({ unsentUnits }) => unsentUnits)).toEqual(rows.map(() => 0));
  const isSentNote = ({ text }: { readonly text: string }) => text === 'Bring the long stems';
  const [one, ...others] = onServer(({ notes }) => notes.some(isSentNote));
  expect(others).toEqual([]);
  expect(one?.notes.filter(isSentNote)).toHaveLength(1);
  expect(one?.usage).toHaveLength(units);
  const { shippingInstructions, revisionSurgery, revisionChoiceId } = one as SurgicalCase;
  if (one?.surgeryTime.startsWith('2031')) {
    expect([shippingInstructions?.attention, revisionSurgery, revisionChoiceId]).toEqual(['Ann', 1, 2]);
  }
  expect(rows.find(({ id }) => id === one?.id)).toMatchObject({ units });
}

test.each([
  [
    'a case that the server knows',
    async () => {
      const openCase = await download();
      changeCase(openCase, { notes: 'Bring the long stems' });
      await insertUsage(openCase, screw);
      return openCase;
    },
  ],
  ['a new case', begin],
  [
    'a new case with usage',
    async () => {
      const openCase = await begin();
      signIn(me, 'offLine');
      await saveCase(openCase);
      await insertUsage(openCase, screw, screw);
      signIn();
      return openCase;
    },
  ],
])(
  'sends everything exactly once if the phone closes the app at any step of saving %s',
  async (_, prepare) => {
    for (let step = 1; ; step++) {
      await company.dev('reset');
      await emptyTables();
      const openCase = await prepare();
      const units = (await local()).find(({ id }) => id === openCase.id)?.units ?? 0;
      death.left = step;
      const isStored = await saveCase(openCase).then(
        () => true,
        () => false,
      );
      const hasSurvived = death.left > 0;
      death.left = Number.POSITIVE_INFINITY;
      if (!isStored) continue;
      passTwoMinutes();
      currentCase.close();
      await sendMarked();
      await expectAllSent(Number(units));
      if (hasSurvived) break;
    }
  },
  120_000,
);

/** Posts a new case, but the answer is lost. The surgery is today, so the next sync lists the case. */
async function postWithoutAnswer(): Promise<OpenCase> {
  const openCase = await begin();
  changeCase(openCase, { surgeryDate: dayjs().format('YYYY-MM-DD') });
  await company.dev('reply', { service: 'updateCaseHeaderNewV2', drop: 'after' });
  expect(await saveCase(openCase)).toMatchObject({ result: 'notSent', notice: { number: 1081 } });
  return openCase;
}

test('does not duplicate a new case if the answer was lost, and a sync or the calendar downloads the case first', async () => {
  await postWithoutAnswer();
  await company.dev('reply', { service: 'getCaseHeadersSchedule', drop: 'before' });
  const told = vi.fn();
  onScreen.notice.listen(told);
  await loadingCaseFromTheServer('refresh');
  expect(told.mock.calls).toEqual([[expect.objectContaining({ number: 1003 }), expect.anything()]]);
  const copy = Math.max(...company.company.sample.cases.keys());
  expect(await downloadCase(copy)).toBe(1000);
  expect(
    (await executeReader('customer', 'SELECT id FROM caseDetailFull')).map(({ id }) => id),
  ).not.toContain(copy);
  await loadingCaseFromTheServer('refresh');
  expect(told).toHaveBeenCalledOnce();
  await expectAllSent(0);
});

test('does not send a new case again while the server may still be storing it', async () => {
  const openCase = await begin();
  await company.dev('reply', { service: 'updateCaseHeaderNewV2', drop: 'before' });
  await saveCase(openCase);
  const posted = async () =>
    (await company.requests()).filter(({ service }) => service === 'updateCaseHeaderNewV2').length;
  expect(await sendMarked()).toMatchObject({ number: 1003 });
  expect(await posted()).toBe(1);
  passTwoMinutes();
  expect(await sendMarked()).toBeUndefined();
  expect(await posted()).toBe(2);
  await expectAllSent(0);
});

test.each<[string, patients: readonly [string, string], faults: Record<string, object>]>([
  ['its answer was lost', ['A', 'B'], { updateCaseHeaderNewV2: { drop: 'before' } }],
  ['its answer was lost, and no patient is entered', ['', ''], { updateCaseHeaderNewV2: { drop: 'before' } }],
  ['the server did not tell which cases it has', ['', ''], { getCaseHeadersSchedule: { drop: 'before' } }],
  [
    // The server can then answer with empty lists.
    'the session had ended',
    ['', ''],
    {
      getCaseHeadersSchedule: { body: [] },
      getCaseStatusCodes: { body: [] },
      updateCaseHeaderNewV2: { body: [] },
    },
  ],
])('does not confuse a new case with the case of another patient if %s', async (_, patients, faults) => {
  const openCase = await begin();
  const first = { id: patients[0], age: '50', genderKey: 'M' } as const;
  changeCase(openCase, { caseIdentifier: first });
  await saveCase(openCase);
  const idOfFirst = openCase.id;
  // After the next sign-in, the phone no longer has the first case, because its surgery is not today.
  await emptyTables();
  const record = { ...openCase.record, caseIdentifier: { ...first, id: patients[1] }, notes: '' };
  for (const [service, fault] of Object.entries(faults)) await company.dev('reply', { service, ...fault });
  const outcome = await saveCase({ ...openCase, id: 0, record, original: record });
  expect(outcome.result).toBe('notSent');
  await Promise.all(Object.keys(faults).map((service) => company.dev('reply', { service, times: 0 })));
  passTwoMinutes();
  expect(await sendMarked()).toBeUndefined();
  const cases = onServer(({ surgeryTime }) => surgeryTime.startsWith('2031'));
  expect(cases.map(({ id, patient }) => [id, patient])).toEqual([
    [idOfFirst, patients[0]],
    [expect.any(Number), patients[1]],
  ]);
});

test('does not confuse a new case whose answer was lost with a later case for the same people and time', async () => {
  const first = await begin();
  const { record } = first;
  await company.dev('reply', { service: 'updateCaseHeaderNewV2', drop: 'before' });
  await saveCase(first);
  const next: OpenCase = { ...first, id: 0, record, original: record, isConfirmed: false };
  await saveCase(next);
  await insertUsage(next, { ...screw, lotCode: 'A' }, { ...screw, lotCode: 'B' });
  await acceptSignature(next, 'salesRep', 'Maya', 'strokes');
  await saveCase(next);
  passTwoMinutes();
  expect(await sendMarked()).toBeUndefined();
  const cases = onServer(({ surgeryTime }) => surgeryTime.startsWith('2031'));
  expect(cases.map(({ usage: lines, salesRepSignature }) => [lines.length, salesRepSignature?.name])).toEqual(
    [
      [2, 'Maya'],
      [0, undefined],
    ],
  );
});

test('recognises by the note and the signature which of two similar new cases has reached the server', async () => {
  const first = await begin();
  const record = { ...first.record, notes: '' };
  changeCase(first, record);
  await company.dev('reply', { service: 'updateCaseHeaderNewV2', drop: 'before', times: 2 });
  await saveCase(first);
  const next: OpenCase = { ...first, id: 0, record, original: record, isConfirmed: false };
  await saveCase(next);
  await acceptSignature(next, 'account', 'Dr. Quist', 'strokes');
  changeCase(next, { notes: 'Left knee' });
  passTwoMinutes();
  await company.dev('reply', { service: 'updateCaseHeaderNewV2', drop: 'after' });
  await saveCase(next);
  passTwoMinutes();
  expect(await sendMarked()).toBeUndefined();
  const cases = onServer(({ surgeryTime }) => surgeryTime.startsWith('2031'));
  expect(
    cases.map(({ notes, accountSignature }) => [...notes.map(({ text }) => text), accountSignature?.name]),
  ).toEqual([['Left knee', 'Dr. Quist'], [undefined]]);
});

test.each(['$.patient', '$.others'])(
  'sends a new case again after a lost answer, even if an earlier version of the app has not stored %s with the upload',
  async (path) => {
    await postWithoutAnswer();
    await executeNonQuery(
      'customer',
      "UPDATE caseDetailFull SET noSave = json_remove(noSave, ?) WHERE noSave <> ''",
      [path],
    );
    passTwoMinutes();
    await loadingCaseFromTheServer('refresh');
    expect((await local()).filter(({ id, noSave }) => Number(id) < 2000 || noSave !== '')).toEqual([]);
  },
);

test.each([
  ['billed', 1, 1200, ''],
  ['cap edit', 3, 1203, ''],
  ['', 2, undefined, ''],
])(
  "restores the server's values if a case is refused with the code '%s' and usage status %i (message: %s)",
  async (...row) => {
    const [errorCode, usageStatus, number] = row;
    const openCase = await download();
    changeCase(openCase, { po: 'mine' });
    const body = { id: openCase.id, errorCode, usageStatus };
    await company.dev('reply', { service: 'updateCaseHeaderNewV2', body });
    const outcome = await saveCase(openCase);
    expect([outcome.result, outcome.notice?.number]).toEqual(['refused', number]);
    expect(await local()).toMatchObject([{ noSave: '', po: 'mine' }]);
    currentCase.close();
    await caseDetailService('north', me, session().sessionId);
    expect(await local()).toMatchObject([{ noSave: '', po: '' }]);
  },
);

test('keeps the mark of a case if the answer of the server contains no case', async () => {
  const openCase = await download();
  changeCase(openCase, { isRevisionSurgery: true });
  await company.dev('reply', { service: 'updateCaseAdditionalMetaData', body: { welcome: 'Guest' } });
  expect(await saveCase(openCase)).toMatchObject({ result: 'notSent', notice: { number: 1081 } });
  expect(await local()).toMatchObject([{ noSave: '*' }]);
});

test('keeps unsent units of a refused case, and names them to the user at each sync, until the user confirms', async () => {
  const openCase = await download();
  await insertUsage(openCase, screw);
  const [{ units } = {}] = await local();
  const isAsked = vi.fn();
  onScreen.question.listen(isAsked);
  const refuse = () =>
    company.dev('reply', { service: 'updateCaseHeaderNewV2', body: { errorCode: 'closed' } });
  await refuse();
  const { notice } = await saveCase(openCase);
  expect(notice?.text).toBe('Case has been closed. Changes cannot be made.');
  await caseDetailService('north', me, session().sessionId);
  expect(await local()).toMatchObject([{ noSave: '*', units, unsentUnits: 1 }]);

  const answer = async (position: number) => {
    const [question, answered] = isAsked.mock.lastCall ?? [];
    expect(question.text).toMatch(/call the office.*\nvpk-f01/);
    await answered(position);
  };
  await answer(1);
  expect(await local()).toMatchObject([{ noSave: '*' }]);
  await refuse();
  await sendMarked();
  expect(isAsked).toHaveBeenCalledTimes(2);
  const refreshList = vi.fn();
  onScreen.caseListOutdated.listen(refreshList);
  await answer(0);
  expect(refreshList).toHaveBeenCalled();
  expect(await local()).toMatchObject([{ noSave: '', units: Number(units) - 1, unsentUnits: 0 }]);
});

test('does not report changes as lost if the server has stored them without an answer before the items were reordered', async () => {
  const openCase = await download();
  const [surgicalCase] = onServer(({ id }) => id === openCase.id);
  Object.assign(surgicalCase ?? {}, { salesRepSignature: undefined });
  await insertUsage(openCase, { ...screw, lotCode: 'A' });
  await acceptSignature(openCase, 'salesRep', 'Maya', 'strokes');
  changeCase(openCase, { po: 'PO-77' });
  await company.dev('reply', { service: 'updateCaseUsageItemsV2', drop: 'after' });
  await company.dev('reply', { service: 'updateCaseUsageItemsV2', drop: 'before', times: 25 });
  expect(await saveCase(openCase)).toMatchObject({ result: 'notSent' });
  currentCase.close();
  Object.assign(surgicalCase ?? {}, { usageStatus: 2 });
  expect((await sendMarked())?.text.split('\n')).toHaveLength(1);
  expect(await local()).toMatchObject([{ noSave: '' }]);
});

test('stores the units of both users if two users add units to the same case', async () => {
  const mine = await download();
  signIn(other);
  const theirs = await download(other);
  const before = await local(other);
  await insertUsage(theirs, { ...screw, lotCode: 'theirs' });
  expect(await saveCase(theirs)).toMatchObject({ result: 'sent' });
  signIn();
  await insertUsage(mine, { ...screw, lotCode: 'mine' });
  expect(await saveCase(mine)).toMatchObject({ result: 'sent', notice: undefined });
  const units = Number(before[0]?.units) + 2;
  expect(company.company.sample.cases.get(mine.id)?.usage).toHaveLength(units);
  expect(await local()).toMatchObject([{ noSave: '', units, unsentUnits: 0 }]);
});

test('sends units only once if the answer was lost, even if a colleague has changed the usage since', async () => {
  const mine = await download();
  const units = Number((await local())[0]?.units);
  await insertUsage(mine, screw, screw, { ...screw, lotCode: 'late' });
  await company.dev('reply', { service: 'updateCaseUsageItemsV2', drop: 'after' });
  await company.dev('reply', { service: 'updateCaseUsageItemsV2', drop: 'before', times: 25 });
  expect(await saveCase(mine)).toMatchObject({ result: 'notSent' });
  signIn(other);
  const theirs = await download(other);
  await insertUsage(theirs, screw);
  expect(await saveCase(theirs)).toMatchObject({ result: 'sent' });
  signIn();
  await insertUsage(mine, screw);
  expect(await saveCase(mine)).toMatchObject({ result: 'sent' });
  expect(company.company.sample.cases.get(mine.id)?.usage).toHaveLength(units + 5);
  expect(await local()).toMatchObject([{ noSave: '', units: units + 5, unsentUnits: 0 }]);
});

test('deletes removed units on the server after a change by a colleague, but not if the user discards the removal', async () => {
  const mine = await download();
  const onServer = company.company.sample.cases.get(mine.id);
  const [first, second] = (onServer?.usage ?? []).map(({ id }) => id);
  const row = async (usageItemId = 0) =>
    (await usage.selectUsagesByCaseId(me, mine.id)).find((unit) => unit.usageItemId === usageItemId)?.id ?? 0;
  await removeByIds(mine, await row(first));
  await revertCase(mine);
  const again = await open(mine.id);
  await removeByIds(again, await row(second));
  signIn(other);
  const theirs = await download(other);
  await insertUsage(theirs, screw);
  await saveCase(theirs);
  signIn();
  expect(await saveCase(again)).toMatchObject({ result: 'sent', notice: undefined });
  const left = onServer?.usage.map(({ id }) => id);
  expect(left).toContain(first);
  expect(left).not.toContain(second);
  expect(left).toHaveLength((await local())[0]?.units as number);
});

test('does not send the open case in a sync, and reports each case that is sent', async () => {
  const openCase = await download();
  await insertUsage(openCase, screw);
  signIn(me, 'offLine');
  await saveCase(openCase);
  signIn();
  const onServer = company.company.sample.cases.get(openCase.id);
  const count = Number(onServer?.usage.length);
  const onNews = vi.fn();
  expect(await uploadMarkedCases(session(), onNews)).toBeUndefined();
  expect([onServer?.usage.length, onNews.mock.calls.length]).toEqual([count, 0]);
  expect(await sendMarked(onNews)).toBeUndefined();
  expect([onServer?.usage.length, onNews.mock.calls.length]).toEqual([count + 1, 1]);
});

test('sends a unit only once if the answer was lost, the user discards later changes, and a colleague adds a unit', async () => {
  const mine = await download();
  const units = Number((await local())[0]?.units);
  await insertUsage(mine, { ...screw, lotCode: 'lost' });
  await company.dev('reply', { service: 'updateCaseUsageItemsV2', drop: 'after' });
  await company.dev('reply', { service: 'updateCaseUsageItemsV2', drop: 'before', times: 25 });
  await saveCase(mine);
  await insertUsage(mine, screw);
  await revertCase(mine);
  signIn(other);
  const theirs = await download(other);
  await insertUsage(theirs, screw);
  await saveCase(theirs);
  signIn();
  await sendMarked();
  expect(company.company.sample.cases.get(mine.id)?.usage).toHaveLength(units + 2);
});

test.each(['account', 'salesRep'] as const)(
  'sends the signature of the %s if the other signature is missing',
  async (signer) => {
    const { id } = await download();
    const onServer = company.company.sample.cases.get(id) as SurgicalCase;
    Object.assign(onServer, { accountSignature: undefined, salesRepSignature: undefined });
    await caseDetailService('north', me, session().sessionId, undefined, id);
    const openCase = await open(id);
    await acceptSignature(openCase, signer, 'Maya', 'drawn');
    await saveCase(openCase);
    expect(onServer[`${signer}Signature`]).toMatchObject({ name: 'Maya' });
  },
);

test('sends a signature once, accepts a newer one from the server, and drops a signature for discarded usage', async () => {
  const { id } = await download();
  const onServer = () => company.company.sample.cases.get(id) as SurgicalCase;
  Object.assign(onServer(), { accountSignature: undefined, salesRepSignature: undefined });
  await caseDetailService('north', me, session().sessionId, undefined, id);
  const openCase = await open(id);
  await acceptSignature(openCase, 'account', 'Ruth', 'drawn');
  await insertUsage(openCase, screw);
  await acceptSignature(openCase, 'salesRep', 'Maya', 'dropped');
  await revertCase(openCase);
  const strokes = () =>
    executeReader(
      'customer',
      'SELECT accountSignatureData AS account, salesRepSignatureData AS salesRep FROM caseSignatures',
    );
  expect(await strokes()).toEqual([{ account: 'drawn', salesRep: null }]);

  currentCase.close();
  expect(await sendMarked()).toBeUndefined();
  expect(onServer()).toMatchObject({ accountSignature: { name: 'Ruth' }, salesRepSignature: undefined });
  const again = await open(openCase.id);
  onServer().accountSignature = { name: 'Cem', picture: Buffer.from('his') };
  changeCase(again, { notes: 'Call me' });
  await saveCase(again);
  expect(onServer().accountSignature?.name).toBe('Cem');
  expect(await strokes()).toMatchObject([{ account: 'drawn' }]);
  currentCase.close();
  await caseDetailService('north', me, session().sessionId);
  expect(await strokes()).toMatchObject([{ account: null }]);
});

test('sends the other new cases if the server refuses one of thirty, and names the refused case in one message', async () => {
  const first = await begin();
  signIn(me, 'offLine');
  for (let hour = 0; hour < 30; hour++) {
    const record = { ...first.record, surgeryTime: `0${hour % 10}:${10 + hour}`, notes: '' };
    expect(await saveCase({ ...first, record })).toMatchObject({
      result: 'offLine',
      notice: { number: 1002 },
    });
  }
  signIn();
  rejected = '"caseID":"1002"';
  for (const _ of ['first sync', 'second sync']) {
    expect(await sendMarked()).toMatchObject({
      number: 1003,
      text: expect.stringMatching(/^Case #1002: /),
    });
    expect((await local()).filter(({ noSave }) => noSave === '*')).toMatchObject([{ id: 1002 }]);
  }
  expect(onServer(({ surgeryTime }) => surgeryTime.startsWith('2031'))).toHaveLength(29);
});

const untilUnderWay = (service = 'updateCaseHeaderNewV2') =>
  vi.waitFor(
    async () => expect(await company.requests()).toContainEqual(expect.objectContaining({ service })),
    10_000,
  );

test('does not delete usage on the server if the device is emptied during a save', async () => {
  const openCase = await download();
  const usage = company.company.sample.cases.get(openCase.id)?.usage;
  await insertUsage(openCase, screw);
  await company.dev('reply', { service: 'updateCaseAdditionalMetaData', delay: 0.3 });
  const save = saveCase(openCase);
  await untilUnderWay('updateCaseAdditionalMetaData');
  await emptyTables();
  expect(await save).toMatchObject({ result: 'notSent' });
  expect(company.company.sample.cases.get(openCase.id)?.usage).toEqual(usage);
  expect((await company.requests()).map(({ service }) => service)).not.toContain('updateCaseUsageItemsV2');
});

test('does not replace newer usage with an earlier upload that the server stores late', async () => {
  const openCase = await download();
  await insertUsage(openCase, { ...screw, lotCode: 'EARLY' });
  await company.dev('reply', { service: 'updateCaseUsageItemsV2', delay: 1.5 });
  const save = saveCase(openCase);
  await untilUnderWay('updateCaseUsageItemsV2');
  const again = await open(openCase.id);
  await save;
  const [early] = (await usage.selectUsagesByCaseId(me, openCase.id)).filter(
    ({ lotCode }) => lotCode === 'EARLY',
  );
  await removeByIds(again, early?.id ?? 0);
  await insertUsage(again, { ...screw, lotCode: 'LATER' });
  expect(await saveCase(again)).toMatchObject({ result: 'sent' });
  await new Promise((resolve) => setTimeout(resolve, 2000));
  const lots = company.company.sample.cases.get(openCase.id)?.usage.map(({ lotCode }) => lotCode);
  expect(lots).toContain('LATER');
  expect(lots).not.toContain('EARLY');
});

test('stops sending a case at once when the user opens it, and sends everything with the next save', async () => {
  const openCase = await download();
  await insertUsage(openCase, screw);
  await company.dev('reply', { service: 'updateCaseHeaderNewV2', delay: 2 });
  const save = saveCase(openCase);
  await untilUnderWay();
  currentCase.close();
  // A sync skips the case, because the save is still sending it.
  expect(await sendMarked()).toBeUndefined();
  const before = performance.now();
  const again = await open(openCase.id);
  expect(performance.now() - before).toBeLessThan(1500);
  expect(await save).toMatchObject({ result: 'notSent', notice: undefined });
  expect(await local()).toMatchObject([{ noSave: '*', unsentUnits: 1 }]);
  expect(await company.requests()).not.toContainEqual(
    expect.objectContaining({ service: 'updateCaseUsageItemsV2' }),
  );
  expect(await saveCase(again)).toMatchObject({ result: 'sent' });
  expect(await local()).toMatchObject([{ noSave: '', unsentUnits: 0 }]);
});

test.each([
  ['keeps a signature if a unit was added after it and removed again', 'Dr Signer'],
  ['removes a signature if a unit was removed after it, and tells the user', undefined],
])('%s, when the user discards the changes', async (_, signee) => {
  const { id } = await download();
  const onServer = company.company.sample.cases.get(id) as SurgicalCase;
  onServer.accountSignature = undefined;
  await caseDetailService('north', me, session().sessionId, undefined, id);
  const openCase = await open(id);
  const told: string[] = [];
  onScreen.notice.listen(({ text }) => told.push(text));
  const sign = () => acceptSignature(openCase, 'account', 'Dr Signer', 'drawn');
  if (signee) await sign();
  await insertUsage(openCase, { ...screw, lotCode: 'one too many' });
  if (!signee) await sign();
  const units = await usage.selectUsagesByCaseId(me, id);
  await removeByIds(openCase, units.find(({ lotCode }) => lotCode === 'one too many')?.id ?? 0);
  await revertCase(openCase);
  expect(openCase.isUnsaved).toBe(signee !== undefined);
  expect(await sendMarked()).toBeUndefined();
  expect(onServer).toMatchObject({ accountSignature: signee && { name: signee } });
  expect(told).toEqual(signee ? [] : [expect.stringContaining('signature of Dr Signer was deleted')]);
});

test('removes the changes since the case was opened or stored when the user discards them', async () => {
  const openCase = await download();
  const { productSystemCategoryIds } = openCase;
  const opened = { record: openCase.record, productSystemCategoryIds, rows: await local() };
  const hip = { id: 1, name: 'Hip', productSystemCategoryIds: [9], isMobileAvailabilityCheckAllowed: true };
  await chooseProcedure(openCase, hip);
  await insertUsage(openCase, screw);
  await revertCase(openCase);
  expect({ ...openCase, rows: await local() }).toMatchObject(opened);
  expect(openCase.isUnsaved).toBe(false);

  signIn(me, 'offLine');
  const again = await open(openCase.id);
  changeCase(again, { po: 'stored' });
  await saveCase(again);
  const stored = await local();
  changeCase(again, { po: 'dropped' });
  await insertUsage(again, screw);
  await revertCase(again);
  expect(await local()).toEqual(stored);
  expect(again).toMatchObject({ record: { po: 'stored' }, isUnsaved: true });
});

test.each([
  ['refused', [{ body: { errorCode: '7' } }], 2199, 1],
  [
    'refused after a lost answer',
    [{ drop: 'after' }, { body: { errorCode: '7', errorMessage: 'Why' } }],
    1067,
    2,
  ],
  ['never answered', [{ drop: 'before', times: 26 }], 2199, 26],
  ['accepted after a lost answer', [{ drop: 'after' }], undefined, 2],
  ['not stored by the server', [{ body: { errorCode: '0', errorMessage: 'usage' } }], 2092, 1],
  ['accepted with a warning about its order', [{ body: { errorCode: '0', errorMessage: 'order' } }], 2093, 1],
])(
  'sends the usage again or tells the user if the usage is %s (requests: $3, message: $2)',
  async (_, replies, number, sends) => {
    const openCase = await download();
    await insertUsage(openCase, screw);
    for (const reply of replies) await company.dev('reply', { service: 'updateCaseUsageItemsV2', ...reply });
    const { notice } = await saveCase(openCase);
    expect(notice?.number).toBe(number);
    const isAccepted = number === undefined || number === 2093;
    expect(await local()).toMatchObject([{ noSave: isAccepted ? '' : '*' }]);
    const requests = await company.requests();
    expect(requests.filter(({ service }) => service === 'updateCaseUsageItemsV2')).toHaveLength(sends);
    if (isAccepted) return;
    await sendMarked();
    expect(await local()).toMatchObject([{ noSave: '', units: 7, unsentUnits: 0 }]);
  },
);

test('sends more than 5000 units in two batches, the second with the time stamp of the first', async () => {
  const openCase = await download();
  await insertUsage(openCase, ...Array(5000).fill(screw));
  expect(await saveCase(openCase)).toMatchObject({ result: 'sent', notice: undefined });
  expect(company.company.sample.cases.get(openCase.id)?.usage).toHaveLength(5006);
});

test('sends all fields that the pages of a case show, even if none of these pages is open', async () => {
  const openCase = await begin();
  const item = { caseId: 0, catNum: 'A', qty: 2 };
  changeCase(openCase, {
    requestedItems: [
      { ...item, inventoryItemId: 7 },
      { ...item, inventoryItemId: 9, qty: 1 },
      { ...item, inventoryItemId: 7, qty: 3 },
    ],
    preference: { id: '55', name: 'Stems' },
    po: '"9||A1","83||null"',
    productSystems: [{ id: 11, name: 'Knee', categoryId: 5, categoryName: 'Knees', quantity: 2 }],
    loanerBankRequest: { ...openCase.record.loanerBankRequest, productSystemIds: '11' },
    freight: 12.5,
  });
  signIn(me, 'offLine');
  await saveCase(openCase);
  signIn();
  await sendMarked();
  const requests = await company.requests();
  const sent = (name: string) => requests.find(({ service }) => service === name)?.parameters;
  expect(sent('updateCaseHeaderNewV2')).toMatchObject({
    caseID: '1000',
    inventoryItemIds: [7, 5, 9, 1],
    physicianPreferenceId: '55',
    po: '9||A1~83||null',
    productSystems: '11||null||5||2',
    freight: '12.5',
    selectedBranch: String(openCase.branch.id),
    physicianFullname: openCase.record.physician.name,
    isConfirmed: 'true',
    salesRepSignatureData: 'null',
    notes: 'Bring the long stems',
  });
  const [{ id } = { id: 0 }] = onServer(({ surgeryTime }) => surgeryTime.startsWith('2031'));
  expect(sent('updateCaseAdditionalMetaData')).toMatchObject({ manufacturerCaseNamedValue: String(id) });
  expect(sent('addLoanerBankRequest')).toMatchObject({ attention: 'Ruth', productSystemIds: '11' });
  expect(sent('addCaseShippingInstructions')).toMatchObject({ attention: 'Ann' });
  expect(await open(id)).toMatchObject({
    record: { loanerBankRequest: { id: expect.any(Number), productSystemIds: '11' } },
  });
});

test('does not send a case with catalog numbers that the server does not know, and marks these units', async () => {
  const openCase = await download();
  await insertUsage(openCase, { ...screw, catalog: '900' }, { ...screw, catalog: '80' });
  // The open case is not sent, because the user may still discard the changes.
  expect(await uploadMarkedCases(session())).toBeUndefined();
  expect(await sendMarked()).toMatchObject({
    number: 2200,
    text: expect.stringMatching(
      /^Case #\d+: Case not saved to the server. \nInvalid Usage Items\n\n80\n900$/,
    ),
  });
  expect(await local()).toMatchObject([{ noSave: '*', unsentUnits: 2 }]);
  expect(await executeReader('customer', 'SELECT catalog FROM usage WHERE isInValid = 1')).toHaveLength(2);
});

test('creates a new preference card only once, and saves the case even if the card cannot be created', async () => {
  const openCase = await begin();
  const { userId, record, branch } = openCase;
  const { physician, procedure, hospital } = record;
  const wish = { createPreference: 'All', newPreferenceName: 'My knee ' } as const;
  const productSystems = [{ id: 401, name: 'Knee', categoryId: 301, categoryName: 'Knees', quantity: 2 }];
  changeCase(openCase, { ...wish, productSystems, loanerBankRequest: undefined });
  await company.dev('reply', { service: 'postPhysicianPrefV2', status: 500 });
  expect(await saveCase(openCase)).toMatchObject({ result: 'sent', notice: { number: 1010 } });

  expect(await saveCase(openCase)).toMatchObject({ result: 'sent', notice: undefined });
  await saveCase(openCase);
  const posted = (await company.requests()).filter(({ service }) => service === 'postPhysicianPrefV2');
  expect(posted.slice(1).map(({ parameters }) => parameters)).toMatchObject([
    {
      hospitalId: '0',
      productSystemIds: '401||2||301',
      preferenceName: 'My knee',
      caseId: String(openCase.id),
    },
  ]);
  const cards = await physiciansPreference.selectPreferenceName(
    physician.id,
    branch.id,
    userId,
    hospital.id,
    procedure.id,
  );
  const cardId = String(
    cards.find(({ preferenceName }) => preferenceName === 'My knee')?.physicianPreferenceId,
  );
  expect([openCase.record.preference.id, openCase.isUnsaved]).toEqual([cardId, false]);
  expect((await open(openCase.id)).record.preference.id).toBe(cardId);
});

test.each([
  ['case', 'updateCaseHeaderNewV2', 1081],
  ['card', 'postPhysicianPrefV2', 1010],
])(
  'creates a new preference card only once if the answer about the %s was lost',
  async (_, service, number) => {
    const openCase = await begin();
    changeCase(openCase, { createPreference: 'All', newPreferenceName: 'My knee' });
    await company.dev('reply', { service, drop: 'after' });
    expect((await saveCase(openCase)).notice?.number).toBe(number);
    passTwoMinutes();
    expect(await sendMarked()).toBeUndefined();
    expect(await sendMarked()).toBeUndefined();
    const cards = company.company.sample.preferenceCards.filter(({ name }) => name === 'My knee');
    expect(cards).toHaveLength(1);
    const [{ id } = { id: 0 }] = onServer(({ surgeryTime }) => surgeryTime.startsWith('2031'));
    expect((await open(id)).record).toMatchObject({
      preference: { id: String(cards[0]?.cardId) },
      createPreference: 'No',
    });
  },
);

test('reports once that the server refuses a preference card, and does not request the card again', async () => {
  const openCase = await begin();
  changeCase(openCase, { createPreference: 'All', newPreferenceName: 'My knee' });
  await company.dev('reply', { service: 'postPhysicianPrefV2', body: { faultstring: 'No' }, times: 9 });
  expect(await saveCase(openCase)).toMatchObject({ result: 'sent', notice: { number: 1010 } });
  expect(openCase.record.createPreference).toBe('No');
  expect(await saveCase(openCase)).toMatchObject({ result: 'sent', notice: undefined });
  currentCase.close();
  expect(await sendMarked()).toBeUndefined();
  const posted = (await company.requests()).filter(({ service }) => service === 'postPhysicianPrefV2');
  expect(posted).toHaveLength(1);
});

test('creates a missing preference card after an update of the app, which has removed the case from the device', async () => {
  const openCase = await begin();
  changeCase(openCase, { createPreference: 'All', newPreferenceName: 'My knee' });
  await company.dev('reply', { service: 'postPhysicianPrefV2', status: 500 });
  expect(await saveCase(openCase)).toMatchObject({ result: 'sent', notice: { number: 1010 } });
  currentCase.close();
  localEntries.setItem('northVersionSchema', '24.11.0');
  await createCustomer('north');
  expect(await local()).toEqual([]);

  expect(await sendMarked()).toBeUndefined();
  expect(await sendMarked()).toBeUndefined();
  expect(company.company.sample.preferenceCards.filter(({ name }) => name === 'My knee')).toHaveLength(1);
});

test('does not send or change the cases of another company if a sync continues after its session has ended', async () => {
  const former = session();
  await createCustomer('west');
  await addCase(me, 5001, { noSave: '*', updateDetail: 0 });
  const before = (await company.requests()).length;
  await expect(uploadMarkedCases(former)).rejects.toThrow('north');
  expect(await column('SELECT updateDetail FROM caseHeaders')).toEqual([0]);
  expect(await company.requests()).toHaveLength(before);
});
