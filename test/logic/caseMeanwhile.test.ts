/** Tests cases that the office, a colleague or a sync changes meanwhile. */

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
// Only a browser can draw signatures.
vi.mock(import('../../src/platform/signaturePicture.ts'), () => ({
  signaturePicture: async () => 'cGljdHVyZQ==',
}));

startAnew();

type Unit = SurgicalCase['usage'][0];

test("sends a company's PO, and keeps the PO that the office has entered for another company", async () => {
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

test('reports a PO that cannot be saved because a colleague has removed the only used item of its company', async () => {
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
])('reports a PO that cannot be saved because POs are now entered for %s', async (_, isByCompany) => {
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
  // The other cases are marked for download, because their POs change in the same way.
  expect(await column('SELECT id FROM caseHeaders WHERE updateDetail = 1')).toContain(other.id);
});

test('removes a case that the company has deleted, and asks the user once before it removes unsent work', async () => {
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

  // No case is deleted if the server lists it without details, or if the answer is lost or unreadable.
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

test('does not open an interrupted case while the user is asked whether to remove it', async () => {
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

test("keeps the office's new plan for a case if the user has only added a note", async () => {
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

test('sends a note that contains "||", which separates the fields of stored notes', async () => {
  const onServer = findCase(({ statusId }) => statusId === 1);
  const openCase = await download(onServer);
  changeCase(openCase, { notes: 'left||right' });
  await saveCase(openCase);
  expect(onServer.notes.at(-1)?.text).toBe('left| |right');
});

test('does not change the open case when a sync sends another case', async () => {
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

test('does not show a case to the next user if that user signs in while the case is being opened', async () => {
  const { id } = await download(findCase(({ statusId }) => statusId === 1));
  const opening = readCase(id);
  const before = session();
  currentSession.save({ ...before, sessionId: 'another' });
  expect(await opening).toBeUndefined();
  currentSession.save(before);
});

test('downloads the shipments and the assigned kits of a case', async () => {
  const onServer = findCase(({ shipments, kits }) => shipments.length > 0 && kits.length > 0);
  const openCase = await download(onServer);
  const shipped = (await getShipmentTracking(openCase)).map(({ trackingNumber }) => trackingNumber);
  expect(shipped.sort()).toEqual(onServer.shipments.map(({ trackingNumber }) => trackingNumber).sort());
  const kits = (await getAssignedKits(openCase)).map(({ name }) => name);
  expect(kits.sort()).toEqual(onServer.kits.map(({ name }) => name).sort());
});

test('does not send a request to the loaner bank again after the loaner bank has withdrawn it', async () => {
  const onServer = findCase((one) => one.statusId === 1 && one.loanerBankRequest !== undefined);
  const openCase = await download(onServer);
  onServer.loanerBankRequest = undefined;
  changeCase(openCase, { notes: 'Thanks' });
  expect(await saveCase(openCase)).toMatchObject({ result: 'sent' });
  expect(onServer.loanerBankRequest).toBeUndefined();
});

test('keeps what the user enters while the open case is downloaded again', async () => {
  const openCase = await download(findCase(({ statusId }) => statusId === 1));
  const renewal = renewOpenCase(openCase);
  changeCase(openCase, { po: 'typed' });
  await renewal;
  expect(currentCase.get()?.record.po).toBe('typed');
});

/** Downloads a case with used units. The first three are different items, with the lots LOT0 to LOT2. */
async function downloadUsed() {
  const onServer = findCase(({ usageStatus, usage }) => usageStatus === 1 && usage.length > 2);
  onServer.usage = onServer.usage.map((line, place) => ({ ...line, lotCode: `LOT${place}` }));
  return { onServer, openCase: await download(onServer) };
}

/** Replaces the usage on the server. By the new time stamp, a phone recognises that its usage is outdated. */
function saveAsColleague(onServer: SurgicalCase, usage: SurgicalCase['usage']): void {
  Object.assign(onServer, { usage, usageTimestamp: '1' });
}

test.each(['onLine', 'offLine'] as const)(
  "saves new prices (%s) without undoing a colleague's changes, and reports a unit that the colleague has deleted",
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
    saveAsColleague(onServer, [
      { ...corrected, lotCode: 'RIGHT', notes: 'His note', shipTo: 3922 },
      // The colleague's phone did not know the id of this unit, so the server has stored a new id.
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
  [
    'keeps a price that the server has capped',
    'and reports the capped price',
    undefined,
    { price: 5, priceException: 48_300_033 },
    5,
    'capped',
  ],
  [
    "replaces the office's price with the user's",
    'and reports the replaced price',
    undefined,
    { price: 55, priceException: 811 },
    7.25,
    '55.00',
  ],
  [
    "keeps the office's newer price if the answer to the user's price was lost",
    "and reports the office's price",
    'after',
    { price: 55, priceException: 811 },
    55,
    '55.00',
  ],
  ["sends the user's price again if it has not arrived", 'without a message', 'before', {}, 7.25, undefined],
] as const)('%s, %s', async (_, __, drop, ofOffice, price, told) => {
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
    // The office can correct a price without changing the time stamp of the usage.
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

test("keeps a colleague's corrected lot when a price is sent that was entered before an update of the app", async () => {
  const { onServer, openCase } = await downloadUsed();
  const [unit] = await usage.selectUsagesByCaseId(me, openCase.id);
  const agreed = { sellingPrice: 7.25, notes: '', code: { id: 811, name: '' } };
  await updatePricingUsageItems(openCase, [{ id: unit?.id ?? 0, ...agreed }]);
  await executeNonQuery('customer', 'UPDATE usage SET serverValues = NULL');
  saveAsColleague(
    onServer,
    onServer.usage.map((line) => ({ ...line, lotCode: 'RIGHT' })),
  );
  await saveCase(openCase);
  expect(onServer.usage.every(({ lotCode }) => lotCode === 'RIGHT')).toBe(true);
  expect(onServer.usage).toContainEqual(expect.objectContaining({ price: 7.25, priceException: 811 }));
});

test('does not restore a unit that a colleague has deleted, even if the user changed it before its id was known', async () => {
  const { onServer, openCase } = await downloadUsed();
  await insertUsage(openCase, { ...unit, catalog: 'vpk-f01', lotCode: 'NEW' });
  // Lose the download after the upload, which contains the unit's new id.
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
  // If the unit counted as one that only this device has, the case would stay marked as unsent after a refusal.
  expect(await usage.hasOwn(me, openCase.id)).toBe(false);

  saveAsColleague(
    onServer,
    onServer.usage.filter(({ lotCode }) => lotCode !== 'NEW'),
  );
  const { notice } = await saveCase(openCase);
  expect(notice?.text).toContain('vpk-f01, NEW');
  expect(onServer.usage.map(({ lotCode }) => lotCode)).not.toContain('NEW');
});

test('does not change the id of a unit on the server if the case is saved again before the device knows the id', async () => {
  const { onServer, openCase } = await downloadUsed();
  const enter = (lotCode: string) => insertUsage(openCase, { ...unit, catalog: 'vpk-f01', lotCode });
  const idOfFirst = () => onServer.usage.find(({ lotCode }) => lotCode === 'FIRST')?.id;
  await enter('FIRST');
  // The app does not receive the unit's new id.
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
  ['record the same tag', "one unit with the colleague's price", 1],
  [
    'record the same tag, which the user enters in hexadecimal digits',
    "one unit with the colleague's price",
    1,
  ],
  ['record the same kit item', "one unit with the colleague's price", 1],
  ['each record one of two equal kit items', 'two units', 2],
  ["record the same kit item, and the user's first upload is lost", "one unit with the colleague's price", 1],
  ["each record one of two equal kit items, and the user's first upload is lost", 'two units', 2],
  ['each record one of two equal kit items, and only the user scans a tag', 'two units', 2],
])('if the user and a colleague %s, stores %s', async (what, _, count) => {
  const onServer = findCase(({ usage, kits }) => usage.length === 0 && kits.length > 0);
  const hasTag = what.includes('tag');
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
  const isLost = what.endsWith('upload is lost');
  if (isLost) {
    await company.dev('reply', { service: 'updateCaseUsageItemsV2', drop: 'before', times: 26 });
    await saveCase(openCase);
  }

  const [like] = findCase(({ usage }) => usage.length > 0).usage as [Unit];
  const theirs = { id: company.company.sample.nextId(), price: 55, priceException: 811 };
  const theirTag = what.endsWith('scans a tag') ? '' : rfid;
  const ofKit = { catalog: item.catNum, lotCode, rfid: theirTag, kitItemId: id, type: 1 } as const;
  saveAsColleague(onServer, [{ ...like, ...ofKit, ...theirs, notes: '' }]);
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

  // The message has asked the user to add the unit again if two were used.
  await insertUsage(openCase, { ...unit, catalog: item.catNum, lotCode });
  expect(await saveCase(openCase)).toMatchObject({ result: 'sent', notice: undefined });
  expect(onServer.usage).toHaveLength(count + 1);
});

test('does not use the price of a deleted unit for another unit of the same lot with another tag', async () => {
  const { onServer } = await downloadUsed();
  const [first, ...others] = onServer.usage as [Unit, ...Unit[]];
  onServer.usage = [{ ...first, rfid: '901' }, ...others];
  const openCase = await download(onServer);
  const [priced] = (await usage.selectUsagesByCaseId(me, openCase.id)).filter(({ rfid }) => rfid === '901');
  const agreed = { sellingPrice: 7.25, notes: '', code: { id: 811, name: '' } };
  await updatePricingUsageItems(openCase, [{ id: priced?.id ?? 0, ...agreed }]);
  const another = { ...first, id: company.company.sample.nextId(), rfid: '902' };
  saveAsColleague(onServer, [another, ...others]);
  const { notice } = await saveCase(openCase);
  expect(notice?.text).toContain(`${first.catalog}, LOT0`);
  expect(onServer.usage.map(({ rfid, price }) => [rfid, price])).toEqual(
    [another, ...others].map(({ rfid, price }) => [rfid, price]),
  );
});

test('removes an unsaved unit when the user discards the changes, but not an equal unit that a sync has sent', async () => {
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
  'does not confuse a unit without a tag, which is %s before its id is known, with an equal unit that has a tag',
  async (what) => {
    const { onServer, openCase } = await downloadUsed();
    const entry = { ...unit, catalog: 'vpk-f01', lotCode: 'TWIN' };
    await insertUsage(openCase, { ...entry, rfid: '901' }, entry);
    await company.dev('reply', { service: 'getCaseService' });
    await company.dev('reply', { service: 'getCaseService', drop: 'before' });
    await saveCase(openCase);
    const twins = () => onServer.usage.filter(({ lotCode }) => lotCode === 'TWIN');
    // The server returns the units in any order.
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

test("does not replace a colleague's unit, which has an equal kit item, when a unit is sent again after a lost answer", async () => {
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
  saveAsColleague(onServer, [{ ...mine, ...theirs, notes: '' }, mine]);
  onServer.lastUsageBatch = { key: 'colleague', start: 0 };
  await saveCase(openCase);
  expect(onServer.usage).toHaveLength(2);
  expect(onServer.usage).toContainEqual(expect.objectContaining(theirs));
  expect(onServer.usage).toContainEqual(
    expect.objectContaining({ notes: 'Left knee', kitItemId: mine.kitItemId }),
  );
});

test.each([
  ['after another user has signed for the same side', 'sent', 'because Bob has already signed', 'Bob'],
  ['while another user signs for the other side', 'sent', undefined, 'Ann'],
  ['while the office reorders the used items', 'refused', 'report them:\nSignature: Ann', undefined],
])('saves or reports a signature that was drawn %s', async (when, result, told, signee) => {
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
  // Technical representatives cannot open the Open PO Report.
  ['8', 'Please hand it to your office.'],
])(
  "reports unsent changes if the used items are reordered meanwhile, and restores the server's values (role %s)",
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
      'These changes were not saved, because the case no longer accepts them. Please call the office and report them:',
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

// For a week of the calendar, the app downloads only the headers of the cases.
test('stores the same values for the case list when only the headers and when the full cases are downloaded', async () => {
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
