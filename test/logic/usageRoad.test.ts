/**
 * Tests each change of the usage with each way to go on, such as leaving the case without saving. Afterwards, another
 * device must show the usage that the user saw last.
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
import { usage } from '../../src/database/usage/usage.ts';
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

// Only a browser can draw signatures.
vi.mock(import('../../src/platform/signaturePicture.ts'), () => ({
  signaturePicture: async () => 'cGljdHVyZQ==',
}));

startAnew();

let onServer: SurgicalCase;
beforeEach(() => {
  onServer = company.company.sample.cases.get(2105) as SurgicalCase;
});

/** Returns the usage as the pages show it, with any price for new units, because only the server knows their prices. */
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

/** Each change, with what a line shows afterwards, and how many units are added. */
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

/** Adds a colleague's unit on the server. */
function recordTheirs(): void {
  const [like] = onServer.usage as [SurgicalCase['usage'][0]];
  const unit = { ...like, id: company.company.sample.nextId(), lotCode: 'THEIRS', kitItemId: 0, rfid: '' };
  Object.assign(onServer, { usage: [...onServer.usage, unit], usageTimestamp: '1' });
}

/** Each function makes the change, and returns the usage that the user saw last. */
const roads: Record<string, (openCase: OpenCase, change: () => Promise<unknown>) => Promise<unknown>> = {
  async 'a save in On-line mode'(openCase, change) {
    await change();
    const entered = await seen(openCase);
    await save(openCase, 'onLine');
    return entered;
  },
  async 'a save in Off-line mode'(openCase, change) {
    await change();
    const entered = await seen(openCase);
    await save(openCase, 'offLine');
    return entered;
  },
  async 'a save in Off-line mode, an update of the app and a unit of a colleague'(openCase, change) {
    await change();
    const entered = await seen(openCase);
    await save(openCase, 'offLine');
    localEntries.setItem('northVersionSchema', '24.11.0');
    await createCustomer('north');
    recordTheirs();
    return entered;
  },
  async 'an interruption, the next sign-in and leaving the case without saving'(openCase, change) {
    await change();
    const entered = await seen(openCase);
    currentCase.close();
    await interruptedVisit.signIn(session());
    expect(await sendMarked()).toBeUndefined();
    await revertCase(await open(onServer));
    return entered;
  },
  async 'leaving the case without saving'(openCase, change) {
    const before = await seen(openCase);
    await change();
    await revertCase(openCase);
    expect(await seen(openCase)).toEqual(before);
    return before;
  },
  async 'leaving the case without saving, after an earlier save in Off-line mode'(openCase, change) {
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

test.each(table)(
  'shows the right usage on the next device after %s, followed by %s',
  async (_name, _road, [enter, shows, units], go) => {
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
  },
);

const isTheirs = ({ lotCode }: { readonly lotCode: string | null }) => lotCode === 'THEIRS';

test('removes all units from the server, except for those that a colleague has recorded since', async () => {
  const openCase = await download(onServer);
  await removeByCaseId(openCase);
  await save(openCase, 'offLine');
  recordTheirs();
  expect(await sendMarked()).toBeUndefined();
  expect([onServer.usage.length, onServer.usage.every(isTheirs)]).toEqual([1, true]);
});

test('sends more than 5000 units in two requests, and the server has all of them', async () => {
  const openCase = await download(onServer);
  await addUnits(openCase, scanned, places, 5001);
  const { length } = await usage.selectUsagesByCaseId(me, openCase.id);
  expect(await saveCase(openCase)).toMatchObject({ result: 'sent', notice: undefined });
  const sent = (await company.requests()).filter((one) => one.service === 'updateCaseUsageItemsV2');
  expect(sent.map(({ parameters }) => parameters.usageItems?.length)).toEqual([5000, length - 5000]);
  expect(onServer.usage).toHaveLength(length);
});

test('sends a removal that was saved off line, even if the user later leaves the case without saving', async () => {
  const openCase = await download(onServer);
  const { length } = onServer.usage;
  await removeByIds(openCase, (await lineOf(openCase, 3)).id.split(',')[0] ?? '');
  await save(openCase, 'offLine');
  currentCase.close();
  await revertCase(await open(onServer));
  expect(await sendMarked()).toBeUndefined();
  expect(onServer.usage).toHaveLength(length - 1);
});

test('sends interrupted units at the next sync, and does not send earlier notes again', async () => {
  expect(onServer.notes).not.toEqual([]);
  await addUnits(await download(onServer), scanned, places);
  currentCase.close();
  expect(await sendMarked()).toBeUndefined();
  expect(onServer.usage.at(-1)?.lotCode).toBe('MINE');
  const sent = (await company.requests()).find(({ service }) => service === 'updateCaseHeaderNewV2');
  expect(sent?.parameters.notes).toBe('');
});

test('removes the right unit after an interruption, even if the office has corrected its lot', async () => {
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
  [
    'keeps a signature if the user discards units that were scanned after it',
    ['sign', 'scan', 'leave'],
    true,
  ],
  ['keeps a signature if the user saves units that were scanned after it', ['sign', 'scan', 'save'], true],
  [
    'deletes a signature if the user discards units that were scanned before it',
    ['scan', 'sign', 'scan', 'leave'],
    false,
  ],
  [
    'keeps a signature if the user leaves the case without discarding units',
    ['scan', 'remove', 'sign', 'leave'],
    true,
  ],
  [
    'keeps a signature if an interruption has saved the units that were scanned before it',
    ['scan', 'sign', 'interrupt', 'leave'],
    true,
  ],
] as const)('%s', async (_, steps, isKept) => {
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
  expect(told).toEqual(isKept ? [] : [expect.stringContaining('signature of Dr. Hart was deleted')]);
  currentCase.close();
  await sendMarked();
  expect(onServer.accountSignature?.name).toBe(isKept ? 'Dr. Hart' : undefined);
});

test('tells the user which interrupted changes were not accepted if the usage can no longer be changed', async () => {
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

test('refuses a tag that the case already has, even if it is written in another notation', async () => {
  const openCase = await download(onServer);
  const tagged = { ...scanned, rfid: '255' };
  await addUnits(openCase, tagged, places);
  await expect(addUnits(openCase, { ...tagged, rfid: '0xFF' }, places)).rejects.toMatchObject({
    number: 2033,
  });
});

test('keeps the units that a colleague has recorded since if the user leaves the case without saving', async () => {
  const openCase = await download(onServer);
  recordTheirs();
  await caseDetailService('north', me, session().sessionId, undefined, onServer.id);
  await addUnits(openCase, scanned, places);
  await revertCase(openCase);
  expect(await sendMarked()).toBeUndefined();
  expect((await getEntries(openCase)).filter(isTheirs)).toHaveLength(1);
  expect(onServer.usage.filter(isTheirs)).toHaveLength(1);
});
