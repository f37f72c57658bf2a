/**
 * What is recorded for a surgery, on every road that its user can take: saved on line or off line, left without saving,
 * or stored first and left then. The next device must show what he saw last.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { SurgicalCase } from '../../devserver/data/surgicalCase.ts';
import { acceptSignature, readSignature } from '../../src/bl/case/caseSignatures.ts';
import { interruptedVisit } from '../../src/bl/case/interruptedVisit.ts';
import { currentCase, type OpenCase } from '../../src/bl/case/openCase.ts';
import { revertCase } from '../../src/bl/case/revertCase.ts';
import { saveCase } from '../../src/bl/case/saveCase.ts';
import { onScreen } from '../../src/bl/onScreen.ts';
import { unitsOf, updatePricingUsageItems } from '../../src/bl/pricing/pricing.ts';
import { uploadMarkedCases } from '../../src/bl/sync/uploadMarkedCases.ts';
import { addUnits } from '../../src/bl/usage/addUnits.ts';
import { changeLine, getEntries, removeByCaseId, removeByIds } from '../../src/bl/usage/usage.ts';
import { createCustomer } from '../../src/database/customerDatabase.ts';
import type { UsageLine } from '../../src/database/usage/usageReads.ts';
import { localEntries } from '../../src/platform/localStorage.ts';
import { caseDetailService } from '../../src/synchronization/case/caseDetailsDownload.ts';
import { company, download, me, open, session, startAnew, takeNextDevice, work } from './nextDevice.ts';

// Only a browser can draw.
vi.mock(import('../../src/platform/signaturePicture.ts'), () => ({
  signaturePicture: async () => 'cGljdHVyZQ==',
}));

startAnew();

let onServer: SurgicalCase;
beforeEach(() => {
  onServer = company.company.sample.cases.get(2105) as SurgicalCase;
});

/** What the pages show of the usage. Of new units only the server knows the prices. */
async function seen(openCase: OpenCase) {
  const lines = (await getEntries(openCase)).map((line) => ({
    item: [line.catalog, line.lotCode, line.rfid].join(' / '),
    quantity: line.quantity,
    inventoryLoc: line.inventoryLoc,
    shipTo: line.shipTo,
    replShipMethod: line.replShipMethod,
    notes: line.notes,
    prices: Number(line.unitListPrice)
      ? [line.unitActualPrice, line.priceException].map(Number)
      : expect.anything(),
  }));
  const order = ({ item, quantity, notes }: (typeof lines)[0]) => [item, quantity, notes].join();
  return lines.sort((one, other) => order(one).localeCompare(order(other)));
}

const lineOf = async (openCase: OpenCase, quantity: number): Promise<UsageLine> => {
  const line = (await getEntries(openCase)).find((one) => one.quantity === quantity);
  if (!line) throw new Error(`No line has ${quantity} units.`);
  return line;
};

const places = { replenishTo: { id: 3921, name: '' }, shipTo: { id: 3922, name: '' } };
const scanned = { catalog: 'VPK-F01', lotCode: 'MINE', currencyCode: 'USD', rfid: '' };
const ofScan = { inventoryLoc: 3921, shipTo: 3922 };
const edit = { quantity: 2, inventoryLoc: 3921, shipTo: 3922, replShipMethod: 31, notes: 'left knee' };
const code = { id: 811, name: '' };

/** Each with what the pages show then, and with the units that there are more. */
const changes: Record<
  string,
  [enter: (openCase: OpenCase) => Promise<unknown>, shows: object, units: number]
> = {
  'scanned units': [
    (openCase) => addUnits(openCase, scanned, places, 2),
    { item: 'VPK-F01 / MINE / ', quantity: 2, ...ofScan },
    2,
  ],
  'a scanned tag': [
    (openCase) => addUnits(openCase, { ...scanned, rfid: '77001' }, places),
    { item: 'VPK-F01 / MINE / 77001', ...ofScan },
    1,
  ],
  'an edited line': [async (openCase) => changeLine(openCase, await lineOf(openCase, 3), edit), edit, -1],
  'a note on a line': [
    async (openCase) => {
      const line = await lineOf(openCase, 3);
      const { quantity, inventoryLoc, shipTo, replShipMethod } = line;
      const same = { quantity, inventoryLoc, shipTo, replShipMethod } as typeof edit;
      await changeLine(openCase, line, { ...same, notes: 'right' });
    },
    { quantity: 3, notes: 'right' },
    0,
  ],
  'agreed prices': [
    async (openCase) => {
      const units = await unitsOf(openCase, await lineOf(openCase, 3));
      const agreed = units.map((unit) => ({ ...unit, sellingPrice: 7.25, code }));
      await updatePricingUsageItems(openCase, agreed);
    },
    { quantity: 3, prices: [7.25, 811] },
    0,
  ],
  'a removed line': [async (openCase) => removeByIds(openCase, (await lineOf(openCase, 3)).id), {}, -3],
};

async function save(openCase: OpenCase, appMode: 'onLine' | 'offLine'): Promise<void> {
  work(appMode);
  await saveCase(openCase);
  work('onLine');
}

/** A colleague uses another unit, which nobody here knows of. */
function recordTheirs(): void {
  const [like] = onServer.usage as [SurgicalCase['usage'][0]];
  const unit = { ...like, id: company.company.sample.nextId(), lotCode: 'THEIRS', kitItemId: 0, rfid: '' };
  Object.assign(onServer, { usage: [...onServer.usage, unit], usageTimestamp: '1' });
}

const roads: Record<string, (openCase: OpenCase, change: () => Promise<unknown>) => Promise<unknown>> = {
  async 'saved on line'(openCase, change) {
    await change();
    const entered = await seen(openCase);
    await save(openCase, 'onLine');
    return entered;
  },
  async 'saved off line'(openCase, change) {
    await change();
    const entered = await seen(openCase);
    await save(openCase, 'offLine');
    return entered;
  },
  async 'saved off line, before the app is updated and a colleague records usage too'(openCase, change) {
    await change();
    const entered = await seen(openCase);
    await save(openCase, 'offLine');
    localEntries.setItem('northVersionSchema', '24.11.0');
    await createCustomer('north');
    recordTheirs();
    return entered;
  },
  async 'made while earlier units are on their way'(openCase, change) {
    await addUnits(openCase, { ...scanned, lotCode: 'FIRST' }, places);
    const service = 'updateCaseUsageItemsV2';
    await company.dev('reply', { service, delay: 0.5 });
    const earlier = saveCase(openCase);
    const isUnderWay = async () =>
      expect(await company.requests()).toContainEqual(expect.objectContaining({ service }));
    await vi.waitFor(isUnderWay, 10_000);
    await change();
    const entered = await seen(openCase);
    await earlier;
    recordTheirs();
    await save(openCase, 'onLine');
    return entered;
  },
  async 'broken off, and saved only after the next sign-in and its sync'(openCase, change) {
    const before = await seen(openCase);
    await change();
    const entered = await seen(openCase);
    currentCase.close();
    await interruptedVisit.signIn(session());
    // What was there stays, and what was added goes along.
    const meanwhile = await seen(openCase);
    expect(meanwhile).toEqual(expect.arrayContaining(before));
    expect(await uploadMarkedCases(session())).toBeUndefined();
    expect(onServer.usage).toHaveLength(countUnits(meanwhile));
    const again = await open(onServer);
    expect(await seen(again)).toEqual(entered);
    await save(again, 'onLine');
    return entered;
  },
  async 'broken off, opened again and left without saving'(openCase, change) {
    await change();
    currentCase.close();
    await interruptedVisit.signIn(session());
    const meanwhile = await seen(openCase);
    const again = await open(onServer);
    await revertCase(again);
    expect(await seen(again)).toEqual(meanwhile);
    return meanwhile;
  },
  async 'left without saving'(openCase, change) {
    const before = await seen(openCase);
    await change();
    await revertCase(openCase);
    expect(await seen(openCase)).toEqual(before);
    return before;
  },
  async 'left without saving, after others that were saved off line'(openCase, change) {
    await addUnits(openCase, { ...scanned, lotCode: 'FIRST' }, places);
    await save(openCase, 'offLine');
    const stored = await seen(openCase);
    await change();
    await revertCase(openCase);
    expect(await seen(openCase)).toEqual(stored);
    recordTheirs();
    return stored;
  },
};

const table = Object.entries(changes).flatMap(([name, change]) =>
  Object.entries(roads).map(([road, go]) => [name, road, change, go] as const),
);

const countUnits = (lines: readonly { readonly quantity: number }[]) =>
  lines.reduce((sum, { quantity }) => sum + quantity, 0);

test.each(table)('%s, %s', async (_name, _road, [enter, shows, units], go) => {
  const openCase = await download(onServer);
  const expected = await go(openCase, async () => {
    const before = await seen(openCase);
    await enter(openCase);
    const after = await seen(openCase);
    expect(after).toContainEqual(expect.objectContaining(shows));
    expect(countUnits(after)).toBe(countUnits(before) + units);
  });
  expect(await uploadMarkedCases(session())).toBeUndefined();
  await takeNextDevice();
  const next = await seen(await download(onServer));
  expect(next.filter(({ item }) => !item.includes('THEIRS'))).toEqual(expected);
});

const isTheirs = ({ lotCode }: { readonly lotCode: string | null }) => lotCode === 'THEIRS';

test('all units that are removed go from the server, but for those that a colleague has recorded since', async () => {
  const openCase = await download(onServer);
  await removeByCaseId(openCase);
  await save(openCase, 'offLine');
  recordTheirs();
  expect(await uploadMarkedCases(session())).toBeUndefined();
  expect([onServer.usage.length, onServer.usage.every(isTheirs)]).toEqual([1, true]);
});

test('units that nobody has saved go with the next sync, and take no earlier note along', async () => {
  expect(onServer.notes).not.toEqual([]);
  await addUnits(await download(onServer), scanned, places);
  currentCase.close();
  expect(await uploadMarkedCases(session())).toBeUndefined();
  expect(onServer.usage.at(-1)?.lotCode).toBe('MINE');
  const sent = (await company.requests()).find(({ service }) => service === 'updateCaseHeaderNewV2');
  expect(sent?.parameters.notes).toBe('');
});

test('a unit that was saved off line stays while its removal is not saved, and is removed again for its user', async () => {
  const openCase = await download(onServer);
  await addUnits(openCase, scanned, places, 2);
  await save(openCase, 'offLine');
  const { id } = await lineOf(openCase, 2);
  await removeByIds(openCase, id.split(',').slice(1));
  currentCase.close();
  await interruptedVisit.signIn(session());
  expect(await uploadMarkedCases(session())).toBeUndefined();
  expect(onServer.usage.filter(({ lotCode }) => lotCode === 'MINE')).toHaveLength(2);
  await interruptedVisit.resume(() => true);
  await saveCase(currentCase.get() as OpenCase);
  expect(onServer.usage.filter(({ lotCode }) => lotCode === 'MINE')).toHaveLength(1);
});

test('a removal that was broken off is for its own unit, also when the office has corrected the lot of that', async () => {
  const openCase = await download(onServer);
  const twins = onServer.usage.filter(({ catalog }) => catalog === '700089');
  const { id } = await lineOf(openCase, 3);
  await removeByIds(openCase, id.split(',')[0] ?? '');
  const removed = twins[0] as (typeof twins)[0];
  currentCase.close();
  await interruptedVisit.signIn(session());
  Object.assign(removed, { lotCode: 'CORRECTED' });
  await uploadMarkedCases(session());
  await caseDetailService('north', me, session().sessionId, undefined, onServer.id);
  await save(await open(onServer), 'onLine');
  expect(onServer.usage.filter(({ catalog }) => catalog === '700089')).toEqual(twins.slice(1));
});

test.each([
  ['stands in the case again with the removal for which it was given', false],
  ['goes when a colleague has recorded another unit since, and a new one is asked for', true],
])('a signature that nobody has saved %s', async (_, isOther) => {
  Object.assign(onServer, { accountSignature: undefined });
  const openCase = await download(onServer);
  const { length } = onServer.usage;
  await removeByIds(openCase, (await lineOf(openCase, 3)).id);
  await acceptSignature(openCase, 'account', 'Dr. Hart', '[]');
  currentCase.close();
  await interruptedVisit.signIn(session());
  await uploadMarkedCases(session());
  expect([onServer.usage.length, onServer.accountSignature]).toEqual([length, undefined]);
  if (isOther) recordTheirs();
  await caseDetailService('north', me, session().sessionId, undefined, onServer.id);
  const told: string[] = [];
  onScreen.notice.listen(({ text }) => told.push(text));
  await interruptedVisit.resume(() => true);
  const again = currentCase.get() as OpenCase;
  expect((await readSignature(again, 'account')).name).toBe(isOther ? '' : 'Dr. Hart');
  expect(told).toEqual(isOther ? [expect.stringContaining('Dr. Hart has signed for other items')] : []);
  await saveCase(again);
  expect(onServer.accountSignature?.name).toBe(isOther ? undefined : 'Dr. Hart');
});

test('what was broken off in a case that is passed on meanwhile is named when its user opens it', async () => {
  Object.assign(onServer, { accountSignature: undefined });
  const openCase = await download(onServer);
  const line = await lineOf(openCase, 3);
  const [first = '', ...others] = line.id.split(',');
  await removeByIds(openCase, first);
  await changeLine(openCase, { ...line, id: others.join() }, { ...edit, replShipMethod: 0 });
  await acceptSignature(openCase, 'account', 'Dr. Hart', '[]');
  currentCase.close();
  await interruptedVisit.signIn(session());
  onServer.usageStatus = 2;
  await uploadMarkedCases(session());
  await caseDetailService('north', me, session().sessionId, undefined, onServer.id);
  const told: string[] = [];
  onScreen.notice.listen(({ text }) => told.push(text));
  await open(onServer);
  expect(told.join()).toMatch(
    /name them:\n700089, L77: removed\n700089, L77: .*"left knee"\nSignature: Dr. Hart/,
  );
});

test.each([
  ['in the same visit', false],
  ['after a save off line', true],
])('a signature goes with no other list than that which its signer saw, changed %s', async (_, isStored) => {
  Object.assign(onServer, { accountSignature: undefined });
  const openCase = await download(onServer);
  const told: string[] = [];
  onScreen.notice.listen(({ text }) => told.push(text));
  await acceptSignature(openCase, 'account', 'Dr. Hart', '[]');
  if (isStored) await save(openCase, 'offLine');
  const changed = isStored ? await open(onServer) : openCase;
  await removeByIds(changed, (await lineOf(changed, 3)).id);
  await save(changed, 'onLine');
  expect(onServer.accountSignature).toBeUndefined();
  expect(told).toEqual([expect.stringContaining('Dr. Hart has signed for other items')]);
  await acceptSignature(changed, 'account', 'Dr. Hart', '[]');
  await save(changed, 'onLine');
  expect(onServer.accountSignature?.name).toBe('Dr. Hart');
  expect(told).toHaveLength(1);
});

test('a tag that is picked from a list again is refused', async () => {
  const openCase = await download(onServer);
  const tagged = { ...scanned, rfid: '255' };
  await addUnits(openCase, tagged, places);
  await expect(addUnits(openCase, { ...tagged, rfid: '0xFF' }, places)).rejects.toMatchObject({
    number: 2033,
  });
});

test('going back leaves alone what a colleague has recorded since the case was opened', async () => {
  const openCase = await download(onServer);
  recordTheirs();
  await caseDetailService('north', me, session().sessionId, undefined, onServer.id);
  await addUnits(openCase, scanned, places);
  await revertCase(openCase);
  expect(await uploadMarkedCases(session())).toBeUndefined();
  expect((await getEntries(openCase)).filter(isTheirs)).toHaveLength(1);
  expect(onServer.usage.filter(isTheirs)).toHaveLength(1);
});
