/** What is entered in a case and not saved is there again when its user is, however his visit has ended. */
import { expect, test } from 'vitest';
import { interruptedVisit } from '../../src/bl/case/interruptedVisit.ts';
import { beginCase } from '../../src/bl/case/newCase.ts';
import { changeCase, currentCase, type OpenCase } from '../../src/bl/case/openCase.ts';
import { revertCase } from '../../src/bl/case/revertCase.ts';
import { saveCase } from '../../src/bl/case/saveCase.ts';
import { onScreen } from '../../src/bl/onScreen.ts';
import { unreadNotices, WorkNotice } from '../../src/bl/unreadNotices.ts';
import { caseEntries } from '../../src/database/case/caseEntries.ts';
import { removeCases } from '../../src/database/case/deleteCases.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { company, download, findCase, me, session, startAnew } from './nextDevice.ts';

startAnew();

/** The phone has ended the app, or somebody has been signed out. */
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

test('a case is open as its user has left it, over what the company has planned since, until he saves it', async () => {
  const onServer = aCase();
  changeCase(await download(onServer), { po: 'PO 78', notes: 'Left' });
  expect(await signInAgain(1008)).toBeUndefined();
  onServer.freight = 12;
  currentSession.save({ ...session(), userId: me });
  // The device has lost the case, as by an update of the app.
  await removeCases(me, [onServer.id]);
  const resumed = (await signInAgain()) as OpenCase;
  expect(resumed.record).toMatchObject({ po: 'PO 78', notes: 'Left', freight: 12 });
  await saveCase(resumed);
  expect(onServer.purchaseOrder).toBe('PO 78');
  expect([await signInAgain(), await caseEntries.selectAll(me)]).toEqual([undefined, []]);
  expect(told.splice(0)).toEqual([]);
});

test('a new case comes back, is posted once, and does not come back when it was dropped', async () => {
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

test('a case that cannot be fetched waits, and of one that the company has deleted its user reads what he had entered', async () => {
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

test('entries that cannot be read are named, and the case opens without them', async () => {
  const onServer = aCase();
  await download(onServer);
  currentCase.close();
  await caseEntries.save(me, onServer.id, '{');
  expect((await signInAgain())?.id).toBe(onServer.id);
  expect(told.splice(0)).toEqual([expect.stringContaining(`Case #${onServer.id}`)]);
});
