/**
 * What is recorded for a surgery, on every road that its user can take: saved on line or off line, left without saving,
 * or stored first and left then. The next device must show what he saw last.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { SurgicalCase } from '../../devserver/data/surgicalCase.ts';
import type { OpenCase } from '../../src/bl/case/openCase.ts';
import { revertCase } from '../../src/bl/case/revertCase.ts';
import { saveCase } from '../../src/bl/case/saveCase.ts';
import { unitsOf, updatePricingUsageItems } from '../../src/bl/pricing/pricing.ts';
import { uploadMarkedCases } from '../../src/bl/sync/uploadMarkedCases.ts';
import { addUnits } from '../../src/bl/usage/addUnits.ts';
import { changeLine, getEntries, removeByCaseId, removeByIds } from '../../src/bl/usage/usage.ts';
import type { UsageLine } from '../../src/database/usage/usageReads.ts';
import { type Client, openCompany } from './devserverClient.ts';
import { download, open, session, setUpDevice, takeNextDevice, work } from './nextDevice.ts';

let company: Client;
let onServer: SurgicalCase;

beforeAll(async () => {
  company = await openCompany();
  await setUpDevice();
});

afterAll(() => company.close());

beforeEach(async () => {
  await company.dev('reset');
  await takeNextDevice();
  onServer = company.company.sample.cases.get(2105) as SurgicalCase;
});

/** What the pages show of the usage. Of new units only the server knows the prices. */
async function seen(openCase: OpenCase) {
  const lines = (await getEntries(openCase)).map((line) => ({
    item: [line.catalog, line.lotCode, line.rfid, line.notes, line.quantity].join(' / '),
    places: [line.inventoryLocation, line.shipToLocation, line.replShipMethod],
    prices: Number(line.unitListPrice)
      ? [line.unitActualPrice, line.priceException].map(Number)
      : expect.anything(),
  }));
  return lines.sort((one, other) => one.item.localeCompare(other.item));
}

const lineOf = async (openCase: OpenCase, quantity: number): Promise<UsageLine> => {
  const line = (await getEntries(openCase)).find((one) => one.quantity === quantity);
  if (!line) throw new Error(`No line has ${quantity} units.`);
  return line;
};

const places = { replenishTo: { id: 3921, name: '' }, shipTo: { id: 3921, name: '' } };
const scanned = { catalog: 'VPK-F01', lotCode: 'MINE', currencyCode: 'USD', rfid: '' };
const scan = (openCase: OpenCase) => addUnits(openCase, scanned, places, 2);

const changes: Record<string, (openCase: OpenCase) => Promise<unknown>> = {
  'scanned units': scan,
  'a scanned tag': (openCase) => addUnits(openCase, { ...scanned, rfid: '77001' }, places),
  async 'an edited line'(openCase) {
    const edit = { quantity: 2, inventoryLoc: 3921, shipTo: 3922, replShipMethod: 31, notes: 'left knee' };
    await changeLine(openCase, await lineOf(openCase, 3), edit);
  },
  async 'agreed prices'(openCase) {
    const units = await unitsOf(openCase, await lineOf(openCase, 3));
    const code = { id: 811, name: '' };
    await updatePricingUsageItems(
      openCase,
      units.map((unit) => ({ ...unit, sellingPrice: 7.25, code })),
    );
  },
  'a removed line': async (openCase) => removeByIds(openCase, (await lineOf(openCase, 3)).id),
  'all units removed': removeByCaseId,
};

async function save(openCase: OpenCase, appMode: 'onLine' | 'offLine'): Promise<void> {
  work(appMode);
  await saveCase(openCase);
  work('onLine');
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
  async 'left without saving'(openCase, change) {
    const before = await seen(openCase);
    await change();
    await revertCase(openCase);
    return before;
  },
  async 'left without saving, after others that were saved off line'(openCase, change) {
    await scan(openCase);
    await save(openCase, 'offLine');
    const again = await open(openCase);
    const stored = await seen(again);
    await change();
    await revertCase(again);
    expect(await seen(again)).toEqual(stored);
    return stored;
  },
};

const table = Object.entries(changes).flatMap(([name, change]) =>
  Object.entries(roads).map(([road, go]) => [name, road, change, go] as const),
);

test.each(table)('%s, %s', async (_name, _road, change, go) => {
  const openCase = await download(onServer);
  const expected = await go(openCase, () => change(openCase));
  expect(await uploadMarkedCases(session())).toBeUndefined();
  await takeNextDevice();
  expect(await seen(await download(onServer))).toEqual(expected);
});
