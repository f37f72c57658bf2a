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
import { addUnits } from '../../src/bl/usage/addUnits.ts';
import { changeLine, getEntries, removeByCaseId, removeByIds } from '../../src/bl/usage/usage.ts';
import { createCustomer } from '../../src/database/customerDatabase.ts';
import type { UsageLine } from '../../src/database/usage/usageReads.ts';
import { localEntries } from '../../src/platform/localStorage.ts';
import { caseDetailService } from '../../src/synchronization/case/caseDetailsDownload.ts';
import {
  company,
  download,
  me,
  open,
  sendMarked,
  session,
  startAnew,
  takeNextDevice,
  work,
} from './nextDevice.ts';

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
  async 'broken off, sent by the next sign-in, opened again and left without saving'(openCase, change) {
    await change();
    const entered = await seen(openCase);
    currentCase.close();
    await interruptedVisit.signIn(session());
    expect(await sendMarked()).toBeUndefined();
    await revertCase(await open(onServer));
    return entered;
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
  expect(await sendMarked()).toBeUndefined();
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
  expect(await sendMarked()).toBeUndefined();
  expect([onServer.usage.length, onServer.usage.every(isTheirs)]).toEqual([1, true]);
});

test('a removal that was saved off line is sent, though a later visit was left without saving', async () => {
  const openCase = await download(onServer);
  const { length } = onServer.usage;
  await removeByIds(openCase, (await lineOf(openCase, 3)).id.split(',')[0] ?? '');
  await save(openCase, 'offLine');
  currentCase.close();
  await revertCase(await open(onServer));
  expect(await sendMarked()).toBeUndefined();
  expect(onServer.usage).toHaveLength(length - 1);
});

test('units that nobody has saved go with the next sync, and take no earlier note along', async () => {
  expect(onServer.notes).not.toEqual([]);
  await addUnits(await download(onServer), scanned, places);
  currentCase.close();
  expect(await sendMarked()).toBeUndefined();
  expect(onServer.usage.at(-1)?.lotCode).toBe('MINE');
  const sent = (await company.requests()).find(({ service }) => service === 'updateCaseHeaderNewV2');
  expect(sent?.parameters.notes).toBe('');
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
  await sendMarked();
  await caseDetailService('north', me, session().sessionId, undefined, onServer.id);
  await save(await open(onServer), 'onLine');
  expect(onServer.usage.filter(({ catalog }) => catalog === '700089')).toEqual(twins.slice(1));
});

test.each([
  ['stays when more is scanned after it, and that is dropped', ['sign', 'scan', 'leave'], true],
  ['stays when more is scanned after it, and saved', ['sign', 'scan', 'save'], true],
  ['goes with dropped units after which it was given', ['scan', 'sign', 'scan', 'leave'], false],
  ['stays when its user drops no used units', ['scan', 'remove', 'sign', 'leave'], true],
  ['stays with units that an interruption has saved', ['scan', 'sign', 'interrupt', 'leave'], true],
] as const)('a signature %s', async (_, steps, isKept) => {
  Object.assign(onServer, { accountSignature: undefined });
  const told: string[] = [];
  onScreen.notice.listen(({ text }) => told.push(text));
  let openCase = await download(onServer);
  const go = {
    scan: () => addUnits(openCase, scanned, places),
    remove: async () => {
      const mine = (await getEntries(openCase)).find(({ lotCode }) => lotCode === 'MINE');
      await removeByIds(openCase, mine?.id ?? '');
    },
    sign: () => acceptSignature(openCase, 'account', 'Dr. Hart', '[]'),
    save: () => save(openCase, 'onLine'),
    leave: () => revertCase(openCase),
    interrupt: async () => {
      currentCase.close();
      await interruptedVisit.signIn(session());
      openCase = await open(onServer);
    },
  };
  for (const step of steps) await go[step]();
  expect((await readSignature(openCase, 'account')).name).toBe(isKept ? 'Dr. Hart' : '');
  expect(told).toEqual(isKept ? [] : [expect.stringContaining('changed since Dr. Hart signed')]);
  currentCase.close();
  await sendMarked();
  expect(onServer.accountSignature?.name).toBe(isKept ? 'Dr. Hart' : undefined);
});

test('what was broken off in a case that is passed on meanwhile is named', async () => {
  const openCase = await download(onServer);
  const line = await lineOf(openCase, 3);
  const [first = '', ...others] = line.id.split(',');
  await removeByIds(openCase, first);
  await changeLine(openCase, { ...line, id: others.join() }, { ...edit, replShipMethod: 0 });
  currentCase.close();
  await interruptedVisit.signIn(session());
  onServer.usageStatus = 2;
  expect((await sendMarked())?.text).toMatch(
    /report them:\n700089, L77: .*"left knee"\n700089, L77: removed/,
  );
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
  expect(await sendMarked()).toBeUndefined();
  expect((await getEntries(openCase)).filter(isTheirs)).toHaveLength(1);
  expect(onServer.usage.filter(isTheirs)).toHaveLength(1);
});
