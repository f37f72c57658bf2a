/** Prices agreed with the hospital, from the device to the server, whatever happens on the way. */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { currentCase, type OpenCase } from '../../src/bl/case/openCase.ts';
import { saveCase } from '../../src/bl/case/saveCase.ts';
import {
  changedUnits,
  findUnexplained,
  getEntriesCommitted,
  getPriceException,
  hasUnsavedUsage,
  haveOneCurrency,
  isPriceLocked,
  type UnitPrice,
  unitsOf,
  updatePricingUsageItems,
} from '../../src/bl/pricing/pricing.ts';
import { uploadMarkedCases } from '../../src/bl/sync/uploadMarkedCases.ts';
import { addUsagesById, insertUsage } from '../../src/bl/usage/usage.ts';
import { USER_PERMISSION } from '../../src/core/enums.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import type { UsageLine } from '../../src/database/usage/usageReads.ts';
import { column, unit } from './caseSample.ts';
import { type Client, openCompany } from './devserverClient.ts';
import { sampleCase } from './openCaseSample.ts';
import { download, onServer, open, prepareDevice, work } from './pricedCase.ts';

vi.mock(import('../../src/core/dialogs.ts'), () => ({
  alert: vi.fn(async () => true),
  showError: vi.fn(async () => true),
}));

const reason = { id: 811, name: 'Contract price not loaded' };

let company: Client;

/** The three equal units. */
async function equalUnits(openCase: OpenCase): Promise<UnitPrice[]> {
  const line = (await getEntriesCommitted(openCase)).find(({ quantity }) => quantity === 3);
  return unitsOf(openCase, line as UsageLine);
}

/** Two of them cost something else now. */
async function agree(openCase: OpenCase): Promise<void> {
  const prices = [7.25, 0];
  const units = await equalUnits(openCase);
  const entered = units.map((one, at) =>
    at in prices ? { ...one, sellingPrice: prices[at], code: reason } : { ...one },
  );
  await updatePricingUsageItems(openCase, changedUnits(units, entered));
}

const serverPrices = () =>
  onServer(company)
    .usage.filter(({ catalog }) => catalog === '700089')
    .sort((one, other) => one.id - other.id)
    .map(({ price, priceException }) => [price, priceException]);
const agreed = [
  [7.25, reason.id],
  [0, reason.id],
  [210.5, 0],
];

beforeAll(async () => {
  company = await openCompany();
});
afterAll(() => company.close());

beforeEach(() => prepareDevice(company));

test('saved on line, prices are those of the server, and stand in lines of their own', async () => {
  const openCase = await open();
  await agree(openCase);
  const lines = await getEntriesCommitted(openCase);
  expect(lines.filter(({ catalog }) => catalog === '700089').map((line) => line.unitActualPrice)).toEqual(
    expect.arrayContaining(['7.25', '0.00', '210.50']),
  );
  expect((await saveCase(openCase)).result).toBe('sent');
  expect(serverPrices()).toEqual(agreed);
});

test('one more of a unit that was given away is given away, too', async () => {
  const openCase = await open();
  await agree(openCase);
  await saveCase(openCase);
  const again = await open();
  const free = (await getEntriesCommitted(again)).find(({ unitActualPrice }) => unitActualPrice === '0.00');
  await addUsagesById(again, free?.id ?? '');
  expect(await saveCase(again)).toMatchObject({ result: 'sent', notice: undefined });
  expect(serverPrices()).toEqual([...agreed, [0, reason.id]]);
});

test('another reason for the same price is sent, and with it the note that was changed before', async () => {
  const openCase = await open();
  const [one] = (await equalUnits(openCase)) as [UnitPrice];
  const noted = { ...one, notes: 'Agreed' };
  await updatePricingUsageItems(openCase, changedUnits([one], [noted]));
  await updatePricingUsageItems(openCase, changedUnits([noted], [{ ...noted, code: reason }]));
  // A colleague has been at work, so only what was changed here is laid over the server's units.
  onServer(company).usageTimestamp = 'later';
  expect((await saveCase(openCase)).result).toBe('sent');
  const sent = onServer(company).usage.filter(({ priceException }) => priceException === reason.id);
  expect(sent).toMatchObject([{ catalog: '700089', notes: 'Agreed' }]);
});

test.each([
  ['an agreed price', 811, [], false],
  ['a capped price', 48_300_033, [], true],
  ['any price, for a user who may not change it', 811, [USER_PERMISSION.PRICE], true],
])('%s is locked: %s', (_, priceException, permissions, isLocked) => {
  const openCase = sampleCase({}, { permissions: new Set(permissions) });
  expect(isPriceLocked(openCase, { ...unit, priceException } as unknown as UsageLine)).toBe(isLocked);
});

test('prices saved off line, in an app that is closed then, go with the next sync', async () => {
  work('offLine');
  const openCase = await open();
  await agree(openCase);
  await saveCase(openCase);
  currentCase.close();
  work('onLine');
  await download();
  await uploadMarkedCases(currentSession.select());
  expect(serverPrices()).toEqual(agreed);
});

test('a colleague who changes the usage meanwhile changes none of these prices, nor do they change his', async () => {
  const openCase = await open();
  await agree(openCase);
  const stored = onServer(company);
  const last = stored.usage.length - 1;
  stored.usage = stored.usage.map((line, at) => (at === last ? { ...line, price: 99 } : line));
  stored.usageTimestamp = 'later';
  expect((await saveCase(openCase)).result).toBe('sent');
  expect(serverPrices()).toEqual([...agreed.slice(0, 2), [99, 0]]);
});

test('units that a download has replaced meanwhile get no price, and the user hears of it', async () => {
  const openCase = await open();
  const units = await equalUnits(openCase);
  await download();
  await expect(updatePricingUsageItems(openCase, units)).rejects.toThrow();
  expect(openCase.isUnsaved).toBe(false);
  expect(await column('SELECT count(*) FROM usage WHERE committedToServer = 0')).toEqual([0]);
  expect(await column('SELECT noSave FROM caseHeaders')).toEqual(['']);
});

test('what the server does not know has no price yet', async () => {
  const openCase = await open();
  const before = await getEntriesCommitted(openCase);
  expect(await hasUnsavedUsage(openCase)).toBe(false);
  await insertUsage(openCase, unit);
  expect(await getEntriesCommitted(openCase)).toEqual(before);
  expect(await hasUnsavedUsage(openCase)).toBe(true);
});

test('of the codes that all branches have, those of the case are offered', async () => {
  const codes = await getPriceException(await open());
  expect(codes.map(({ name }) => name)).toEqual([...new Set(codes.map(({ name }) => name))]);
  expect(codes).toContainEqual(expect.objectContaining(reason));
});

test.each([
  [10, 0, -1],
  [12, 0, 1],
  [12, 4, -1],
  [undefined, 0, 1],
])('a second unit at %s with code %i: %i', (sellingPrice, id, place) => {
  const one = { id: 1, notes: '', sellingPrice: 10, code: { id: 0, name: '' } };
  const other = { ...one, sellingPrice, code: { id, name: '' } };
  expect(findUnexplained({ ...unit, unitListPrice: 10 } as unknown as UsageLine, [one, other])).toBe(place);
});

test.each([
  [['EUR', 'EUR'], true],
  [['EUR', 'USD'], false],
  // Nor are they added to the freight of the case.
  [['USD', 'USD'], false],
])('prices in %j have a total in a case in EUR: %s', (currencies, expected) => {
  const lines = currencies.map((currencyCode) => ({ currencyCode }) as UsageLine);
  expect(haveOneCurrency({ currency: { isoCode: 'EUR' } } as OpenCase, lines)).toBe(expected);
});
