import { expect, test, vi } from 'vitest';
import type { SurgicalCase } from '../../devserver/data/surgicalCase.ts';
import { interruptedVisit } from '../../src/bl/case/interruptedVisit.ts';
import { beginCase } from '../../src/bl/case/newCase.ts';
import { changeCase, currentCase, type OpenCase } from '../../src/bl/case/openCase.ts';
import { revertCase } from '../../src/bl/case/revertCase.ts';
import { saveCase } from '../../src/bl/case/saveCase.ts';
import { onScreen } from '../../src/bl/onScreen.ts';
import { updatePricingUsageItems } from '../../src/bl/pricing/pricing.ts';
import { loadingCaseFromTheServer } from '../../src/bl/sync/caseSync.ts';
import { unreadNotices, WorkNotice } from '../../src/bl/unreadNotices.ts';
import { insertUsage, removeByIds } from '../../src/bl/usage/usage.ts';
import { confirmDestruction } from '../../src/core/dialogs.ts';
import { USAGE_STATUS } from '../../src/core/enums.ts';
import { caseEntries } from '../../src/database/case/caseEntries.ts';
import { removeCases } from '../../src/database/case/deleteCases.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { interruptedUsage } from '../../src/database/usage/interruptedUsage.ts';
import { usage } from '../../src/database/usage/usage.ts';
import type { UsageRow } from '../../src/database/usage/usageReads.ts';
import { giveUpChanges } from '../../src/ui/case/leaveCase.ts';
import { column, unit } from './caseSample.ts';
import { company, download, findCase, me, open, session, startAnew } from './nextDevice.ts';

/**
 * Milliseconds that a sign-in waits for the current version of the case. The usual five seconds are too short for a
 * busy machine, and too long for one test.
 */
const patience = vi.hoisted(() => ({ is: 60_000 }));
vi.mock(import('../../src/core/timeLimit.ts'), async (original) => {
  const { within } = await original();
  return { within: (time, work) => within(time === 5000 ? patience.is : time, work) };
});

vi.mock(import('../../src/core/dialogs.ts'), async (original) => ({
  ...(await original()),
  confirmDestruction: vi.fn(async () => true),
}));

startAnew();

/**
 * Signs a user in after a sign-out, or after the phone has closed the app. Returns the open case, and adds all messages
 * to `told`.
 */
async function signInAgain(userId = me): Promise<OpenCase | undefined> {
  currentCase.close();
  currentSession.save({ ...session(), userId });
  await interruptedVisit.signIn(session());
  const resumed = await interruptedVisit.resume(() => true);
  const unread = await unreadNotices.read(session());
  told.push(...[...unread, ...(resumed?.waits ?? [])].map(({ text }) => text));
  await unreadNotices.remove(session(), new WorkNotice({ number: undefined, text: '' }, unread));
  return currentCase.get();
}

const told: string[] = [];
onScreen.notice.listen(({ text }) => void told.push(text));

const aCase = () => findCase(({ statusId, usageStatus }) => statusId === 1 && usageStatus === 0);

test('opens a case again with its unsaved entries and the newest changes of the office', async () => {
  const onServer = aCase();
  changeCase(await download(onServer), { po: 'PO 78', notes: 'Left' });
  expect(await signInAgain(1008)).toBeUndefined();
  onServer.freight = 12;
  currentSession.save({ ...session(), userId: me });
  // An update of the app deletes the case from the device.
  await removeCases(me, [onServer.id]);
  const resumed = (await signInAgain()) as OpenCase;
  expect(resumed.record).toMatchObject({ po: 'PO 78', notes: 'Left', freight: 12 });
  await saveCase(resumed);
  expect(onServer.purchaseOrder).toBe('PO 78');
  expect([await signInAgain(), await caseEntries.selectAll(me)]).toEqual([undefined, []]);
  expect(told.splice(0)).toEqual([]);
});

const usedCase = () => findCase(({ usageStatus, usage }) => usageStatus === 1 && usage.length > 0);
const scan = (openCase: OpenCase, lotCode: string) =>
  insertUsage(openCase, { ...unit, catalog: 'vpk-f01', lotCode });
const lots = async ({ id }: OpenCase) =>
  (await usage.selectUsagesByCaseId(me, id)).map(({ lotCode }) => lotCode);

/** The office sets the freight, and a colleague records a unit. */
function changeOnServer(onServer: SurgicalCase): void {
  const [like] = onServer.usage as [SurgicalCase['usage'][0]];
  const theirs = { ...like, id: company.company.sample.nextId(), lotCode: 'THEIRS', kitItemId: 0, rfid: '' };
  Object.assign(onServer, { freight: 12, usage: [...onServer.usage, theirs], usageTimestamp: '1' });
}

test('sends the recorded units first, and then opens the newest version of the case again', async () => {
  const onServer = usedCase();
  const openCase = await download(onServer);
  changeCase(openCase, { po: 'PO 78' });
  await scan(openCase, 'MINE');
  changeOnServer(onServer);
  const resumed = (await signInAgain()) as OpenCase;
  expect(resumed.record).toMatchObject({ po: 'PO 78', freight: 12 });
  expect(await lots(resumed)).toEqual(expect.arrayContaining(['MINE', 'THEIRS']));
  expect(onServer.usage.map(({ lotCode }) => lotCode)).toEqual(expect.arrayContaining(['MINE', 'THEIRS']));
  expect(onServer.purchaseOrder).not.toBe('PO 78');
});

test.each([
  ['sending the units', 'updateCaseHeaderNewV2', '*'],
  ['the download', 'getCaseService', ''],
])(
  'opens the case as it is stored if %s takes too long, and ignores the late answer',
  async (_, service, noSave) => {
    const onServer = usedCase();
    const openCase = await download(onServer);
    if (noSave) await scan(openCase, 'MINE');
    else changeCase(openCase, { po: 'PO 78' });
    changeOnServer(onServer);
    await company.dev('reply', { service, delay: 1.5 });
    patience.is = 500;
    const resumed = (await signInAgain()) as OpenCase;
    patience.is = 60_000;
    const before = await lots(resumed);
    expect(before).not.toContain('THEIRS');
    await scan(resumed, 'LATER');
    await new Promise((resolve) => setTimeout(resolve, 1500));
    expect(await lots(resumed)).toEqual([...before, 'LATER']);
    await saveCase(resumed);
    const expected = [...before, 'LATER', 'THEIRS'].sort();
    expect(onServer.usage.map(({ lotCode }) => lotCode).sort()).toEqual(expected);
  },
);

test('tells the user which units are in a case that the company has deleted, and deletes them only if the user agrees', async () => {
  const onServer = usedCase();
  await scan(await download(onServer), 'MINE');
  await company.dev('dropCase', { caseId: onServer.id });
  const asked = vi.fn();
  onScreen.question.listen(asked);
  expect(await signInAgain()).toBeUndefined();
  await vi.waitFor(() => expect(asked).toHaveBeenCalledOnce());
  expect(asked.mock.calls[0]?.[0].text).toMatch(/has deleted case.*\nvpk-f01, MINE$/s);
  expect(await column('SELECT lotCode FROM usage WHERE committedToServer = 0')).toEqual(['MINE']);
  await asked.mock.calls[0]?.[1](0);
  expect(await column('SELECT lotCode FROM usage')).toEqual([]);
});

test('tells the user once which units an interruption has saved, and only if the usage can still be changed', async () => {
  const openCase = await download(usedCase());
  const [first, second] = (await usage.selectUsagesByCaseId(me, openCase.id)) as [UsageRow, UsageRow];
  await scan(openCase, 'MINE');
  await removeByIds(openCase, first.id);
  const price = { id: second.id, sellingPrice: 7.25, notes: '', code: { id: 811, name: '' } };
  await updatePricingUsageItems(openCase, [price]);
  const resumed = (await signInAgain()) as OpenCase;
  const { usageStatus } = resumed;
  for (const status of [USAGE_STATUS.REORDERED, usageStatus, usageStatus]) {
    resumed.usageStatus = status;
    expect(await giveUpChanges(resumed)).toBe(true);
  }
  expect(confirmDestruction).toHaveBeenCalledExactlyOnceWith(
    2087,
    expect.stringMatching(/vpk-f01, MINE\n.+: removed\n.+: changed$/),
  );
});

test('remembers which units an interruption has saved until the user saves the case', async () => {
  const openCase = await download(usedCase());
  const [first, second] = (await usage.selectUsagesByCaseId(me, openCase.id)) as [UsageRow, UsageRow];
  await scan(openCase, 'MINE');
  await removeByIds(openCase, first.id);
  const price = { id: second.id, sellingPrice: 7.25, notes: '', code: { id: 811, name: '' } };
  await updatePricingUsageItems(openCase, [price]);
  const saved = async () =>
    (await interruptedUsage.select(me, openCase.id)).map(({ lotCode, change }) => [lotCode, change]);
  await revertCase((await signInAgain()) as OpenCase);
  const expected = [
    ['MINE', 'recorded'],
    [first.lotCode, 'removed'],
    [second.lotCode, 'changed'],
  ];
  expect(await saved()).toEqual(expected);
  const mine = (await usage.selectUsagesByCaseId(me, openCase.id)).find(({ lotCode }) => lotCode === 'MINE');
  await removeByIds((await open(openCase)) as OpenCase, mine?.id ?? 0);
  // The removal is not saved yet: leaving the case now would restore the unit.
  expect(await saved()).toEqual(expected);
  const again = (await signInAgain()) as OpenCase;
  expect(await saved()).toEqual([...expected.slice(1), ['MINE', 'removed']]);
  await saveCase(again);
  expect(await saved()).toEqual([]);
});

test('restores a new case until the user posts or discards it', async () => {
  await beginCase('consignment', 'calendar');
  const begun = currentCase.get() as OpenCase;
  const { hospital, physician, procedure } = (await download(aCase())).record;
  currentCase.set(begun);
  changeCase(begun, { hospital, physician, procedure, surgeryDate: '2031-05-01', surgeryTime: '08:00' });
  const resumed = (await signInAgain()) as OpenCase;
  expect(resumed).toMatchObject({ id: 0, openedFrom: 'calendar', record: { hospital } });
  const { size } = company.company.sample.cases;
  await saveCase(resumed);
  expect([company.company.sample.cases.size, await signInAgain()]).toEqual([size + 1, undefined]);

  await beginCase('loaner', 'list');
  changeCase(currentCase.get() as OpenCase, { notes: 'Right' });
  await revertCase((await signInAgain()) as OpenCase);
  expect(await signInAgain()).toBeUndefined();
});

test('tells the user which entries are in a case that cannot be downloaded, and keeps them unless the case is deleted', async () => {
  const onServer = aCase();
  changeCase(await download(onServer), { po: 'PO 78' });
  currentCase.close();
  await removeCases(me, [onServer.id]);
  await company.dev('reply', { service: 'getCaseService', drop: 'before' });
  expect(await signInAgain()).toBeUndefined();
  expect(told.splice(0)).toEqual([expect.stringContaining(`Case #${onServer.id}: PO: PO 78`)]);
  await company.dev('dropCase', { caseId: onServer.id });
  expect(await signInAgain()).toBeUndefined();
  expect(told.splice(0)).toEqual([expect.stringContaining(`Case #${onServer.id}: PO: PO 78`)]);
  expect(await caseEntries.selectAll(me)).toEqual([]);
});

test('tells the user that the company has deleted a case with unsaved entries, even if a sync has removed the case', async () => {
  await loadingCaseFromTheServer('refresh');
  const [id] = await column('SELECT id FROM caseHeaders WHERE id IN (SELECT id FROM caseDetailFull) LIMIT 1');
  changeCase(await open({ id: Number(id) }), { po: 'PO 78' });
  currentCase.close();
  await company.dev('dropCase', { caseId: id });
  await loadingCaseFromTheServer('refresh');
  expect(await signInAgain()).toBeUndefined();
  expect(told.splice(0)).toEqual([expect.stringMatching(`has deleted a case.*\n.*Case #${id}: PO: PO 78`)]);
  expect(await caseEntries.selectAll(me)).toEqual([]);
});

test('opens a case without its stored entries if they are damaged, and tells the user', async () => {
  const onServer = aCase();
  await download(onServer);
  currentCase.close();
  await caseEntries.save(me, onServer.id, '{');
  expect((await signInAgain())?.id).toBe(onServer.id);
  expect(told.splice(0)).toEqual([expect.stringContaining(`Case #${onServer.id}`)]);
});
