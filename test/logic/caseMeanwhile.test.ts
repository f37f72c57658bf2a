/** What the office, a sync or the next user does while a case lies on the device. */

import { expect, test, vi } from 'vitest';
import type { SurgicalCase } from '../../devserver/data/surgicalCase.ts';
import { getAssignedKits } from '../../src/bl/case/assignedKits.ts';
import { acceptSignature, readSignature } from '../../src/bl/case/caseSignatures.ts';
import { askOnLeaving } from '../../src/bl/case/deletedCases.ts';
import { interruptedVisit } from '../../src/bl/case/interruptedVisit.ts';
import { changeCase, currentCase, type OpenCase } from '../../src/bl/case/openCase.ts';
import { readCase } from '../../src/bl/case/openStoredCase.ts';
import { renewOpenCase } from '../../src/bl/case/renewOpenCase.ts';
import { revertCase } from '../../src/bl/case/revertCase.ts';
import { saveCase } from '../../src/bl/case/saveCase.ts';
import { getShipmentTracking } from '../../src/bl/case/shipmentTracking.ts';
import { onScreen } from '../../src/bl/onScreen.ts';
import { updatePricingUsageItems } from '../../src/bl/pricing/pricing.ts';
import { loadingCaseFromTheServer } from '../../src/bl/sync/caseSync.ts';
import { changeLine, getEntries, insertUsage, removeByIds } from '../../src/bl/usage/usage.ts';
import { changeCompanyPO, packCompanyPO } from '../../src/core/companyPOs.ts';
import { executeNonQuery } from '../../src/database/commands.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { login } from '../../src/database/session/login.ts';
import { settings } from '../../src/database/settings/settings.ts';
import { usage } from '../../src/database/usage/usage.ts';
import type { UsageLine, UsageRow } from '../../src/database/usage/usageReads.ts';
import { caseDetailService } from '../../src/synchronization/case/caseDetailsDownload.ts';
import { caseHeaders } from '../../src/synchronization/case/caseHeadersDownload.ts';
import { KitItemsV2 } from '../../src/synchronization/case/kitItemsDownload.ts';
import { settingsDownloads } from '../../src/synchronization/settings/settingsDownloads.ts';
import { nameUnit } from '../../src/synchronization/usage/nameUnits.ts';
import { column, unit } from './caseSample.ts';
import {
  company,
  download,
  findCase,
  me,
  open,
  sendMarked,
  session,
  startAnew,
  takeNextDevice,
  work,
} from './nextDevice.ts';

vi.mock(import('../../src/core/pause.ts'), () => ({ pause: async () => undefined }));
// Only a browser can draw.
vi.mock(import('../../src/platform/signaturePicture.ts'), () => ({
  signaturePicture: async () => 'cGljdHVyZQ==',
}));

startAnew();

type Unit = SurgicalCase['usage'][0];

test('each company has the PO that was entered for it, here or by the office', async () => {
  vi.spyOn(settings, 'selectManufacturerBusinessIO').mockResolvedValue(true);
  const onServer = findCase(({ statusId }) => statusId === 1);
  onServer.companyOrders = new Map([9, 12].map((id) => [id, '']));
  const openCase = await download(onServer);
  changeCase(openCase, { po: changeCompanyPO(openCase.record.po, '12', 'MINE') });
  onServer.companyOrders.set(9, 'OFFICE');
  await saveCase(openCase);
  expect(Object.fromEntries(onServer.companyOrders)).toEqual({ 9: 'OFFICE', 12: 'MINE' });
  vi.restoreAllMocks();
});

test('a PO of a company whose only implant a colleague has taken out is named with that reason', async () => {
  vi.spyOn(settings, 'selectManufacturerBusinessIO').mockResolvedValue(true);
  const onServer = findCase(({ statusId }) => statusId === 1);
  onServer.companyOrders = new Map([9, 12].map((id) => [id, '']));
  const openCase = await download(onServer);
  changeCase(openCase, { po: changeCompanyPO(openCase.record.po, '12', 'B-83') });
  onServer.companyOrders.delete(12);
  const { notice } = await saveCase(openCase);
  expect(notice?.text).toMatch(/PO B-83 was not saved, because the case has no used items of .* any more/);
  vi.restoreAllMocks();
});

test.each([
  ['each company', true],
  ['the case', false],
])('a PO that was typed before %s got one of its own is named', async (_, isByCompany) => {
  const enter = async (businessUnitIOEnabled: boolean) => {
    await company.dev('settings', { businessUnitIOEnabled });
    await settingsDownloads.defaultManufacturer('north', me, session().sessionId);
  };
  const onServer = findCase(({ usageStatus, usage }) => usageStatus === 1 && usage.length > 0);
  const other = findCase((one) => one !== onServer);
  const [companyId = 0] = onServer.usage.map((line) => line.companyId);
  onServer.usage = onServer.usage.map((line) => ({ ...line, companyId }));
  onServer.companyOrders = new Map([[companyId, '']]);
  const pack = (po?: string) => packCompanyPO(String(companyId), po);
  await settingsDownloads.settings('north', me, session().sessionId);
  await enter(!isByCompany);
  await download(other);
  const openCase = await download(onServer);
  expect(openCase.record.po).toBe(isByCompany ? '' : pack());
  changeCase(openCase, { po: isByCompany ? 'MINE' : pack('MINE'), notes: 'Call me' });
  work('offLine');
  await saveCase(openCase);
  work('onLine');

  await company.dev('settings', { businessUnitIOEnabled: isByCompany });
  const { result, notice } = await saveCase(await open(onServer));
  expect([result, notice?.text]).toEqual(['sent', expect.stringContaining('PO MINE was not saved')]);
  expect(onServer.notes.at(-1)?.text).toBe('Call me');
  expect((await open(onServer)).record.po).toBe(isByCompany ? pack() : '');
  // The other cases take the new form as well.
  expect(await column('SELECT id FROM caseHeaders WHERE updateDetail = 1')).toContain(other.id);
});

test('a case that the company has deleted goes, with unsent work once its user has agreed, who is asked once', async () => {
  const [first, second, third] = [...company.company.sample.cases.values()].filter(
    ({ salesRepId }) => salesRepId === me,
  ) as [SurgicalCase, SurgicalCase, SurgicalCase];
  await download(first);
  for (const one of [second, third]) {
    changeCase(await download(one), { notes: 'Call me' });
    work('offLine');
    await saveCase(currentCase.get() as OpenCase);
    work('onLine');
  }
  currentCase.close();
  const asked = vi.fn();
  onScreen.question.listen(asked);

  // What a list names is there, though the server sends nothing of it. Silence, and what is no answer, say nothing.
  await company.dev('reply', { service: 'getCaseService', times: 2, body: [] });
  await loadingCaseFromTheServer('refresh');
  const headers = () => column('SELECT id FROM caseHeaders ORDER BY id');
  const all = await headers();
  for (const { id } of company.company.sample.cases.values()) await company.dev('dropCase', { caseId: id });
  for (const order of [{ drop: 'before' }, { text: '<html>Sign in to the network</html>' }]) {
    await company.dev('reply', { service: 'getCaseService', times: 3, ...order });
    await loadingCaseFromTheServer('refresh').catch(() => undefined);
    await company.dev('reply', { service: 'getCaseService', times: 0 });
  }
  expect([await headers(), asked.mock.calls.length]).toEqual([all, 0]);

  await loadingCaseFromTheServer('refresh');
  expect(await headers()).toEqual([second.id, third.id]);
  expect(asked.mock.calls.map(([{ text }]) => text)).toEqual([
    expect.stringContaining(String(second.id)),
    expect.stringContaining(String(third.id)),
  ]);
  const [yes, no] = asked.mock.calls.map(([, answered]) => answered);
  await yes(0);
  await no(1);
  expect(await headers()).toEqual([third.id]);
  const told = vi.fn();
  onScreen.notice.listen(told);
  await loadingCaseFromTheServer('refresh');
  expect([await headers(), told.mock.calls.length, asked.mock.calls.length]).toEqual([[third.id], 0, 2]);
  const kept = await open(third);
  currentCase.close();
  await askOnLeaving(kept);
  expect(asked).toHaveBeenCalledTimes(3);
});

test('an interrupted case stays closed while its user is asked whether it is to go', async () => {
  const onServer = findCase(({ usage }) => usage.length > 0);
  await insertUsage(await download(onServer), { ...unit, catalog: 'vpk-f01', lotCode: 'MINE' });
  currentCase.close();
  await company.dev('dropCase', { caseId: onServer.id });
  await interruptedVisit.signIn(session());
  onScreen.question.listen(async (_, answered) => {
    expect((await interruptedVisit.resume(() => true))?.isOpen).toBe(false);
    await answered(0);
  });
  await loadingCaseFromTheServer('refresh');
  await vi.waitFor(async () => expect(await column('SELECT lotCode FROM usage')).not.toContain('MINE'));
});

test('behind a note of its user the office can plan a whole case anew', async () => {
  const onServer = findCase(({ statusId }) => statusId === 1);
  const openCase = await download(onServer);
  const isOther = (one: SurgicalCase) => one.statusId === 1 && one.hospitalId !== onServer.hospitalId;
  const { id, modified, notes, ...values } = structuredClone(findCase(isOther));
  const planned = { ...values, salesRepId: 1008, preferenceCardId: '55' };
  Object.assign(onServer, planned);
  changeCase(openCase, { notes: 'Call me' });
  expect(await saveCase(openCase)).toMatchObject({ result: 'sent' });
  expect(onServer.notes.at(-1)?.text).toBe('Call me');
  expect(onServer).toEqual({ ...onServer, ...planned });
});

test('a note that looks like those of the server is sent all the same', async () => {
  const onServer = findCase(({ statusId }) => statusId === 1);
  const openCase = await download(onServer);
  changeCase(openCase, { notes: 'left||right' });
  await saveCase(openCase);
  expect(onServer.notes.at(-1)?.text).toBe('left| |right');
});

test('a sync that sends one case changes nothing in another that lies open', async () => {
  const [first, second] = [1, 2].map((statusId) => findCase((one) => one.statusId === statusId));
  const sent = await download(first as SurgicalCase);
  changeCase(sent, { notes: 'Of the first' });
  work('offLine');
  await saveCase(sent);
  work('onLine');
  const openCase = await download(second as SurgicalCase);
  const before = { ...openCase };
  expect(await sendMarked()).toBeUndefined();
  expect(openCase).toEqual(before);
});

test('a case that is being opened is not shown to whoever signs in next', async () => {
  const { id } = await download(findCase(({ statusId }) => statusId === 1));
  const opening = readCase(id);
  const before = session();
  currentSession.save({ ...before, sessionId: 'another' });
  expect(await opening).toBeUndefined();
  currentSession.save(before);
});

test('what the company does for a case is on the device', async () => {
  const onServer = findCase(({ shipments, kits }) => shipments.length > 0 && kits.length > 0);
  const openCase = await download(onServer);
  const shipped = (await getShipmentTracking(openCase)).map(({ trackingNumber }) => trackingNumber);
  expect(shipped.sort()).toEqual(onServer.shipments.map(({ trackingNumber }) => trackingNumber).sort());
  const kits = (await getAssignedKits(openCase)).map(({ name }) => name);
  expect(kits.sort()).toEqual(onServer.kits.map(({ name }) => name).sort());
});

test('a request that the loaner bank has withdrawn is not made again by a later save', async () => {
  const onServer = findCase((one) => one.statusId === 1 && one.loanerBankRequest !== undefined);
  const openCase = await download(onServer);
  onServer.loanerBankRequest = undefined;
  changeCase(openCase, { notes: 'Thanks' });
  expect(await saveCase(openCase)).toMatchObject({ result: 'sent' });
  expect(onServer.loanerBankRequest).toBeUndefined();
});

test('what is entered while the open case is fetched anew stays', async () => {
  const openCase = await download(findCase(({ statusId }) => statusId === 1));
  const renewal = renewOpenCase(openCase);
  changeCase(openCase, { po: 'typed' });
  await renewal;
  expect(currentCase.get()?.record.po).toBe('typed');
});

/** A case whose first three units are each of another item, and have no tag. */
async function downloadUsed() {
  const onServer = findCase(({ usageStatus, usage }) => usageStatus === 1 && usage.length > 2);
  onServer.usage = onServer.usage.map((line, place) => ({ ...line, lotCode: `LOT${place}` }));
  return { onServer, openCase: await download(onServer) };
}

/** A colleague's save: whoever has not seen it must not write over it. */
function record(onServer: SurgicalCase, usage: SurgicalCase['usage']): void {
  Object.assign(onServer, { usage, usageTimestamp: '1' });
}

test.each(['onLine', 'offLine'] as const)(
  'prices agreed %s lie over the units as a colleague has left them, and what he deleted is named',
  async (appMode) => {
    const { onServer, openCase } = await downloadUsed();
    const units = (await usage.selectUsagesByCaseId(me, openCase.id)).filter(({ lotCode }) =>
      ['LOT0', 'LOT1', 'LOT2'].includes(lotCode ?? ''),
    );
    const agreed = { sellingPrice: 7.25, notes: '', code: { id: 811, name: '' } };
    await updatePricingUsageItems(
      openCase,
      units.map(({ id }) => ({ id, ...agreed })),
    );
    const [deleted, corrected, sentAnew, ...others] = onServer.usage as [Unit, Unit, Unit, ...Unit[]];
    record(onServer, [
      { ...corrected, lotCode: 'RIGHT', notes: 'His note', shipTo: 3922 },
      // From a phone that did not know the line's id.
      { ...sentAnew, id: company.company.sample.nextId() },
      ...others,
    ]);
    work(appMode);
    const { notice } = await saveCase(openCase);
    work('onLine');
    const told = appMode === 'onLine' ? notice : await sendMarked();
    expect(told?.text).toContain(`${deleted.catalog}, LOT0`);
    const price = { price: 7.25, priceException: 811 };
    expect(onServer.usage).toHaveLength(others.length + 2);
    expect(onServer.usage).toEqual(
      expect.arrayContaining([
        expect.objectContaining({ lotCode: 'RIGHT', notes: 'His note', shipTo: 3922, ...price }),
        expect.objectContaining({ lotCode: 'LOT2', ...price }),
      ]),
    );
  },
);

test.each([
  ['a cap has set since', 'stays as it is', undefined, { price: 5, priceException: 48_300_033 }, 5, 'capped'],
  [
    'the office has changed as well',
    "is the user's",
    undefined,
    { price: 55, priceException: 811 },
    7.25,
    '55.00',
  ],
  ['arrived without an answer', 'is the later one', 'after', { price: 55, priceException: 811 }, 55, '55.00'],
  ['never arrived', 'is sent again', 'before', {}, 7.25, undefined],
] as const)('a price that %s %s, and its user is told', async (_, __, drop, ofOffice, price, told) => {
  for (const usageTimestamp of [undefined, '1']) {
    await company.dev('reset');
    await takeNextDevice();
    const { onServer, openCase } = await downloadUsed();
    const [first] = onServer.usage as [Unit];
    const priced = (await usage.selectUsagesByCaseId(me, openCase.id)).find(
      ({ usageItemId }) => usageItemId === first.id,
    );
    const agreed = { sellingPrice: 7.25, notes: '', code: { id: 811, name: '' } };
    await updatePricingUsageItems(openCase, [{ id: priced?.id ?? 0, ...agreed }]);
    if (drop) {
      const service = 'updateCaseUsageItemsV2';
      await company.dev('reply', { service, drop });
      await company.dev('reply', { service, drop: 'before', times: 25 });
      await saveCase(openCase);
    }
    // The office can also correct a price without a new stamp of the usage.
    Object.assign(
      onServer,
      usageTimestamp && { usageTimestamp, lastUsageBatch: { key: 'office', start: 0 } },
    );
    onServer.usage = onServer.usage.map((line) => (line.id === first.id ? { ...line, ...ofOffice } : line));
    const { notice } = await saveCase(openCase);
    expect(onServer.usage.find(({ id }) => id === first.id)?.price).toBe(price);
    if (told) expect(notice?.text).toMatch(new RegExp(`${told}(.|\\n)*${first.catalog}, LOT0|LOT0: ${told}`));
    else expect(notice).toBeUndefined();
  }
});

test('a price agreed before the app was updated leaves the lot as a colleague has corrected it', async () => {
  const { onServer, openCase } = await downloadUsed();
  const [unit] = await usage.selectUsagesByCaseId(me, openCase.id);
  const agreed = { sellingPrice: 7.25, notes: '', code: { id: 811, name: '' } };
  await updatePricingUsageItems(openCase, [{ id: unit?.id ?? 0, ...agreed }]);
  await executeNonQuery('customer', 'UPDATE usage SET serverValues = NULL');
  record(
    onServer,
    onServer.usage.map((line) => ({ ...line, lotCode: 'RIGHT' })),
  );
  await saveCase(openCase);
  expect(onServer.usage.every(({ lotCode }) => lotCode === 'RIGHT')).toBe(true);
  expect(onServer.usage).toContainEqual(expect.objectContaining({ price: 7.25, priceException: 811 }));
});

test('a unit that is changed before the id is known under which the server has it is deleted for all', async () => {
  const { onServer, openCase } = await downloadUsed();
  await insertUsage(openCase, { ...unit, catalog: 'vpk-f01', lotCode: 'NEW' });
  // The case is asked for before it is sent, and afterwards.
  await company.dev('reply', { service: 'getCaseService' });
  await company.dev('reply', { service: 'getCaseService', drop: 'before' });
  await saveCase(openCase);
  const line = (await getEntries(openCase)).find(({ lotCode }) => lotCode === 'NEW') as UsageLine;
  const { inventoryLoc, shipTo, replShipMethod } = line;
  const places = {
    inventoryLoc: inventoryLoc ?? 0,
    shipTo: shipTo ?? 0,
    replShipMethod: replShipMethod ?? 0,
  };
  await changeLine(openCase, line, { ...places, quantity: 1, notes: 'Left knee' });
  await company.dev('reply', { service: 'getCaseService', times: 0 });
  // A refused case that had some would wait for ever.
  expect(await usage.hasOwn(me, openCase.id)).toBe(false);

  record(
    onServer,
    onServer.usage.filter(({ lotCode }) => lotCode !== 'NEW'),
  );
  const { notice } = await saveCase(openCase);
  expect(notice?.text).toContain('vpk-f01, NEW');
  expect(onServer.usage.map(({ lotCode }) => lotCode)).not.toContain('NEW');
});

test('a unit whose id has not come yet keeps it with the next save, so that a removal on another phone finds it', async () => {
  const { onServer, openCase } = await downloadUsed();
  const enter = (lotCode: string) => insertUsage(openCase, { ...unit, catalog: 'vpk-f01', lotCode });
  const idOfFirst = () => onServer.usage.find(({ lotCode }) => lotCode === 'FIRST')?.id;
  await enter('FIRST');
  // The case is asked for before it is sent, and afterwards.
  await company.dev('reply', { service: 'getCaseService' });
  await company.dev('reply', { service: 'getCaseService', drop: 'before' });
  await saveCase(openCase);
  const id = idOfFirst();
  await enter('SECOND');
  expect(await saveCase(openCase)).toMatchObject({ result: 'sent', notice: undefined });
  expect(idOfFirst()).toBe(id);
  expect(onServer.usage.map(({ lotCode }) => lotCode)).toContain('SECOND');
});

test.each([
  ['a tag', 'is one unit, at the price that a colleague has agreed on', 1],
  ['a tag in hexadecimal digits', 'is one unit, at the price that a colleague has agreed on', 1],
  ['a kit item', 'is one unit, at the price that a colleague has agreed on', 1],
  ['one of two kit items alike', 'leaves the other to the colleague', 2],
  ['a kit item in a lost upload', 'is one unit, at the price that a colleague has agreed on', 1],
  ['one of two kit items alike in a lost upload', 'leaves the other to the colleague', 2],
  ['a tag of two kit items alike', 'leaves the other to the colleague, who has read none', 2],
])('%s that is recorded on two phones %s', async (what, _, count) => {
  const onServer = findCase(({ usage, kits }) => usage.length === 0 && kits.length > 0);
  const hasTag = what.startsWith('a tag');
  const [kit] = onServer.kits as [SurgicalCase['kits'][0]];
  const kitItem = kit.items.find(({ rfid }) => Boolean(rfid) === hasTag) as (typeof kit.items)[0];
  const { id, item, lotCode, rfid } = kitItem;
  if (count === 2) {
    const alike = { ...kitItem, id: company.company.sample.nextId() };
    onServer.kits = [{ ...kit, items: [...kit.items, alike] }];
  }
  const openCase = await download(onServer);
  await KitItemsV2('north', me, session().sessionId, [onServer.id]);
  const entered = what.endsWith('digits') ? `0x${BigInt(rfid).toString(16)}` : rfid;
  await insertUsage(openCase, { ...unit, catalog: item.catNum, lotCode, rfid: entered, notes: 'Left knee' });
  const isLost = what.endsWith('lost upload');
  if (isLost) {
    await company.dev('reply', { service: 'updateCaseUsageItemsV2', drop: 'before', times: 26 });
    await saveCase(openCase);
  }

  const [like] = findCase(({ usage }) => usage.length > 0).usage as [Unit];
  const theirs = { id: company.company.sample.nextId(), price: 55, priceException: 811 };
  const hisTag = what.endsWith('alike') ? '' : rfid;
  const ofKit = { catalog: item.catNum, lotCode, rfid: hisTag, kitItemId: id, type: 1 } as const;
  record(onServer, [{ ...like, ...ofKit, ...theirs, notes: '' }]);
  const { result, notice } = await saveCase(openCase);
  const isInDoubt = !hasTag || count === 2;
  expect([result, notice?.text.includes(`${item.catNum}, ${lotCode}`)]).toEqual([
    'sent',
    isInDoubt || undefined,
  ]);
  expect(onServer.usage).toHaveLength(count);
  expect(onServer.usage).toContainEqual(expect.objectContaining(theirs));
  expect(onServer.usage).toContainEqual(expect.objectContaining({ notes: 'Left knee', type: 1 }));
  expect(new Set(onServer.usage.map(({ kitItemId }) => kitItemId)).size).toBe(count);

  // The user reads that they may have been two, or one.
  await insertUsage(openCase, { ...unit, catalog: item.catNum, lotCode });
  expect(await saveCase(openCase)).toMatchObject({ result: 'sent', notice: undefined });
  expect(onServer.usage).toHaveLength(count + 1);
});

test('a price agreed for a tag that a colleague has deleted is not that of another tag of the same lot', async () => {
  const { onServer } = await downloadUsed();
  const [first, ...others] = onServer.usage as [Unit, ...Unit[]];
  onServer.usage = [{ ...first, rfid: '901' }, ...others];
  const openCase = await download(onServer);
  const [priced] = (await usage.selectUsagesByCaseId(me, openCase.id)).filter(({ rfid }) => rfid === '901');
  const agreed = { sellingPrice: 7.25, notes: '', code: { id: 811, name: '' } };
  await updatePricingUsageItems(openCase, [{ id: priced?.id ?? 0, ...agreed }]);
  const another = { ...first, id: company.company.sample.nextId(), rfid: '902' };
  record(onServer, [another, ...others]);
  const { notice } = await saveCase(openCase);
  expect(notice?.text).toContain(`${first.catalog}, LOT0`);
  expect(onServer.usage.map(({ rfid, price }) => [rfid, price])).toEqual(
    [another, ...others].map(({ rfid, price }) => [rfid, price]),
  );
});

test('going back takes away a unit that was scanned after a sync has sent another of the same lot', async () => {
  const { openCase } = await downloadUsed();
  const scan = () => insertUsage(openCase, { ...unit, catalog: 'vpk-f01', lotCode: 'TWIN' });
  await scan();
  work('offLine');
  await saveCase(openCase);
  work('onLine');
  await loadingCaseFromTheServer('refresh');
  await scan();
  await revertCase(openCase);
  const units = await usage.selectUsagesByCaseId(me, openCase.id);
  expect(units.filter(({ lotCode }) => lotCode === 'TWIN')).toHaveLength(1);
});

test.each(['removed', 'priced'])(
  'a unit without a tag that is %s before its id has come is not taken for a tagged one of the same lot',
  async (what) => {
    const { onServer, openCase } = await downloadUsed();
    const entry = { ...unit, catalog: 'vpk-f01', lotCode: 'TWIN' };
    await insertUsage(openCase, { ...entry, rfid: '901' }, entry);
    await company.dev('reply', { service: 'getCaseService' });
    await company.dev('reply', { service: 'getCaseService', drop: 'before' });
    await saveCase(openCase);
    const twins = () => onServer.usage.filter(({ lotCode }) => lotCode === 'TWIN');
    // The server keeps no order.
    onServer.usage.sort((one, other) => other.rfid.length - one.rfid.length);
    const units = await usage.selectUsagesByCaseId(me, openCase.id);
    const id = units.find(({ lotCode, rfid }) => lotCode === 'TWIN' && !rfid)?.id ?? 0;
    const agreed = { sellingPrice: 7.25, notes: '', code: { id: 811, name: '' } };
    if (what === 'removed') await removeByIds(openCase, id);
    else await updatePricingUsageItems(openCase, [{ id, ...agreed }]);
    await saveCase(openCase);
    await saveCase(openCase);
    expect(
      twins()
        .map(({ rfid, price }) => `${rfid}${price === 7.25 ? ' agreed' : ''}`)
        .sort(),
    ).toEqual(what === 'removed' ? ['901'] : [' agreed', '901']);
  },
);

test("a unit whose answer was lost is not laid over a colleague's, who has used another of the same kit items", async () => {
  const onServer = findCase(({ usage, kits }) => usage.length === 0 && kits.length > 0);
  const [kit] = onServer.kits as [SurgicalCase['kits'][0]];
  const kitItem = kit.items.find(({ rfid }) => !rfid) as (typeof kit.items)[0];
  const alike = { ...kitItem, id: company.company.sample.nextId() };
  onServer.kits = [{ ...kit, items: [...kit.items, alike] }];
  const openCase = await download(onServer);
  await KitItemsV2('north', me, session().sessionId, [onServer.id]);
  const { item, lotCode } = kitItem;
  await insertUsage(openCase, { ...unit, catalog: item.catNum, lotCode, notes: 'Left knee' });
  await company.dev('reply', { service: 'updateCaseUsageItemsV2', drop: 'after', times: 26 });
  await saveCase(openCase);
  const [mine] = onServer.usage as [Unit];
  const other = mine.kitItemId === alike.id ? kitItem : alike;
  const theirs = { id: company.company.sample.nextId(), kitItemId: other.id, price: 55, priceException: 811 };
  record(onServer, [{ ...mine, ...theirs, notes: '' }, mine]);
  onServer.lastUsageBatch = { key: 'colleague', start: 0 };
  await saveCase(openCase);
  expect(onServer.usage).toHaveLength(2);
  expect(onServer.usage).toContainEqual(expect.objectContaining(theirs));
  expect(onServer.usage).toContainEqual(
    expect.objectContaining({ notes: 'Left knee', kitItemId: mine.kitItemId }),
  );
});

test.each([
  ['after another has signed for the same side', 'sent', 'because Bob has already signed', 'Bob'],
  ['while another signs for the other side', 'sent', undefined, 'Ann'],
  ['while the usage is passed on', 'refused', 'report them:\nSignature: Ann', undefined],
])('whoever signs %s is told what became of it', async (when, result, told, signee) => {
  const onServer = findCase(({ usageStatus, accountSignature }) => usageStatus === 1 && !accountSignature);
  onServer.salesRepSignature = undefined;
  const openCase = await download(onServer);
  await acceptSignature(openCase, 'account', 'Ann', 'strokes');
  const theirs = { name: 'Bob', picture: Buffer.from('drawn') };
  if (when.startsWith('after')) onServer.accountSignature = theirs;
  else if (when.endsWith('side')) onServer.salesRepSignature = theirs;
  else onServer.usageStatus = 2;
  const saved = await saveCase(openCase);
  expect(saved.result).toBe(result);
  if (told) expect(saved.notice?.text).toContain(told);
  else expect(saved.notice).toBeUndefined();
  currentCase.close();
  await caseDetailService('north', me, session().sessionId);
  expect(onServer.accountSignature?.name).toBe(signee);
  expect((await readSignature(await open(onServer), 'account')).name).toBe(signee ?? '');
  expect(onServer.salesRepSignature?.name).toBe(when.startsWith('while another') ? 'Bob' : undefined);
});

test.each([
  ['1', 'You can still enter it in the Open PO Report.'],
  // Technical representatives cannot open that.
  ['8', 'Please hand it to your office.'],
])(
  'what waits off line while the usage is passed on is named (role %s), and then gives way to what the server has',
  async (roles, wayOut) => {
    vi.spyOn(login, 'select').mockResolvedValue({ roles });
    const { onServer, openCase } = await downloadUsed();
    const [priced] = await usage.selectUsagesByCaseId(me, openCase.id);
    const unitPrice = { id: priced?.id ?? 0, sellingPrice: 7.25, notes: '', code: { id: 811, name: '' } };
    await updatePricingUsageItems(openCase, [unitPrice]);
    changeCase(openCase, { po: 'PO-77', freight: 25, notes: 'Left knee' });
    work('offLine');
    await saveCase(openCase);
    work('onLine');
    currentCase.close();
    onServer.usageStatus = 2;
    const before = structuredClone(onServer.usage);
    const told = await sendMarked();
    expect(told).toMatchObject({ number: 1202 });
    expect(told?.text.split(/\n+/).slice(1)).toEqual([
      'The case no longer accepts these changes. Please call the office and report them:',
      'Freight: 25',
      'Notes: Left knee',
      `${nameUnit(priced as UsageRow)}: 7.25`,
      `PO PO-77 was not saved. ${wayOut}`,
    ]);
    expect(await sendMarked()).toBeUndefined();
    await caseDetailService('north', me, session().sessionId);
    expect(onServer.usage).toEqual(before);
    const prices = await column('SELECT unitActualPrice FROM usage ORDER BY usageItemId');
    expect(prices.map(Number)).toEqual(before.map(({ price }) => price));
  },
);

/** As in a week of the calendar, which brings no more than the headers. */
test('the list shows a case in the same way before and after its details have come', async () => {
  const days = ['2000-01-01', '2099-12-31'] as const;
  await caseHeaders('north', me, session().sessionId, 'mine', ...days);
  const read = () =>
    column(`
      SELECT json_array(id, caseStatusID, patient, procDateTime, hospitalID, physicianID, procTypeID)
      FROM caseHeaders ORDER BY id`);
  const before = await read();
  expect(before.length).toBeGreaterThan(0);
  await caseDetailService('north', me, session().sessionId);
  expect(await read()).toEqual(before);
});
