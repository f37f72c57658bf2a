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

/** Returns the three equal units that are shown in one line. */
async function equalUnits(openCase: OpenCase): Promise<UnitPrice[]> {
  const line = (await getEntriesCommitted(openCase)).find(({ quantity }) => quantity === 3);
  return unitsOf(openCase, line as UsageLine);
}

/** Changes the prices of two of the three units, to 7.25 and 0. */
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

test('sends agreed prices with the save, and shows units with different prices in separate lines', async () => {
  const openCase = await open();
  await agree(openCase);
  const lines = await getEntriesCommitted(openCase);
  expect(lines.filter(({ catalog }) => catalog === '700089').map((line) => line.unitActualPrice)).toEqual(
    expect.arrayContaining(['7.25', '0.00', '210.50']),
  );
  expect((await saveCase(openCase)).result).toBe('sent');
  expect(serverPrices()).toEqual(agreed);
});

test('gives an added unit the price 0 if the equal units have the price 0', async () => {
  const openCase = await open();
  await agree(openCase);
  await saveCase(openCase);
  const again = await open();
  const free = (await getEntriesCommitted(again)).find(({ unitActualPrice }) => unitActualPrice === '0.00');
  await addUsagesById(again, free?.id ?? '');
  expect(await saveCase(again)).toMatchObject({ result: 'sent', notice: undefined });
  expect(serverPrices()).toEqual([...agreed, [0, reason.id]]);
});

test('sends a new reason for the same price, together with a note that was changed before', async () => {
  const openCase = await open();
  const [one] = (await equalUnits(openCase)) as [UnitPrice];
  const noted = { ...one, notes: 'Agreed' };
  await updatePricingUsageItems(openCase, changedUnits([one], [noted]));
  await updatePricingUsageItems(openCase, changedUnits([noted], [{ ...noted, code: reason }]));
  // Somebody else has changed the usage, so the app sends only its own changes.
  onServer(company).usageTimestamp = 'later';
  expect((await saveCase(openCase)).result).toBe('sent');
  const sent = onServer(company).usage.filter(({ priceException }) => priceException === reason.id);
  expect(sent).toMatchObject([{ catalog: '700089', notes: 'Agreed' }]);
});

test.each([
  ['an agreed price', 811, [], false],
  ['a capped price', 48_300_033, [], true],
  ['a price that the user may not change', 811, [USER_PERMISSION.PRICE], true],
])(
  'decides whether %s is locked (reason %i, permissions %j): %s',
  (_, priceException, permissions, isLocked) => {
    const openCase = sampleCase({}, { permissions: new Set(permissions) });
    expect(isPriceLocked(openCase, { ...unit, priceException } as unknown as UsageLine)).toBe(isLocked);
  },
);

test('sends prices that were saved off line at the next sync, even if the app was closed since', async () => {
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

test("keeps the user's new prices, and also a price that somebody else has changed in the meantime", async () => {
  const openCase = await open();
  await agree(openCase);
  const stored = onServer(company);
  const last = stored.usage.length - 1;
  stored.usage = stored.usage.map((line, at) => (at === last ? { ...line, price: 99 } : line));
  stored.usageTimestamp = 'later';
  expect((await saveCase(openCase)).result).toBe('sent');
  expect(serverPrices()).toEqual([...agreed.slice(0, 2), [99, 0]]);
});

test('refuses prices for units that a download has replaced in the meantime', async () => {
  const openCase = await open();
  const units = await equalUnits(openCase);
  await download();
  await expect(updatePricingUsageItems(openCase, units)).rejects.toThrow();
  expect(openCase.isUnsaved).toBe(false);
  expect(await column('SELECT count(*) FROM usage WHERE committedToServer = 0')).toEqual([0]);
  expect(await column('SELECT noSave FROM caseHeaders')).toEqual(['']);
});

test('shows only units that the server already has on the page of prices', async () => {
  const openCase = await open();
  const before = await getEntriesCommitted(openCase);
  expect(await hasUnsavedUsage(openCase)).toBe(false);
  await insertUsage(openCase, unit);
  expect(await getEntriesCommitted(openCase)).toEqual(before);
  expect(await hasUnsavedUsage(openCase)).toBe(true);
});

test("offers only the reasons for a price that belong to the case's branch", async () => {
  const codes = await getPriceException(await open());
  expect(codes.map(({ name }) => name)).toEqual([...new Set(codes.map(({ name }) => name))]);
  expect(codes).toContainEqual(expect.objectContaining(reason));
});

test.each([
  [10, 0, -1],
  [12, 0, 1],
  [12, 4, -1],
  [undefined, 0, 1],
])(
  'finds the unit whose price needs a reason (price of the second unit: %s, reason: %i): %i',
  (sellingPrice, id, place) => {
    const one = { id: 1, notes: '', sellingPrice: 10, code: { id: 0, name: '' } };
    const other = { ...one, sellingPrice, code: { id, name: '' } };
    expect(findUnexplained({ ...unit, unitListPrice: 10 } as unknown as UsageLine, [one, other])).toBe(place);
  },
);

test.each([
  [['EUR', 'EUR'], true],
  [['EUR', 'USD'], false],
  // The currencies are equal, but the freight of the case is in EUR.
  [['USD', 'USD'], false],
])('decides whether prices in %j have a total in a case in EUR: %s', (currencies, expected) => {
  const lines = currencies.map((currencyCode) => ({ currencyCode }) as UsageLine);
  expect(haveOneCurrency({ currency: { isoCode: 'EUR' } } as OpenCase, lines)).toBe(expected);
});
