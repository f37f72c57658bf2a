/** Tests the choice between the hospital's prices and its contract prices. */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { SurgicalCase } from '../../devserver/data/surgicalCase.ts';
import type { OpenCase } from '../../src/bl/case/openCase.ts';
import { priceUpdateRequest } from '../../src/bl/pricing/contractPrices.ts';
import {
  chooseAgain,
  codesFor,
  getPricingUpdates,
  isCodeDue,
  lacksCode,
  lacksUnits,
  type PriceChoice,
  type PriceRow,
  storeChoice,
  storeZeros,
  withChoice,
  withZeros,
} from '../../src/bl/pricing/priceLookup.ts';
import { packPrice, selectChanged, sendPrices } from '../../src/bl/pricing/sendPrices.ts';
import { caseDetailFull } from '../../src/database/case/caseDetailFull.ts';
import type { PriceLine } from '../../src/database/pricing/caseItemPriceUsage.ts';
import { column } from './caseSample.ts';
import { type Client, openCompany } from './devserverClient.ts';
import { me, onServer, open, prepareDevice } from './pricedCase.ts';

// Vitest moves this call above the imports, so the tested modules get these dialogs. Both resolve
// to true at once, so code that awaits an answer goes on without a user.
vi.mock(import('../../src/core/dialogs.ts'), () => ({
  alert: vi.fn(async () => true),
  showError: vi.fn(async () => true),
}));

type Unit = SurgicalCase['usage'][0];

/**
 * Stands for a caller that still waits for the result. With `() => false`, the functions return
 * undefined instead of rows.
 */
const always = () => true;

let company: Client;
let openCase: OpenCase;
let rows: PriceRow[];

/**
 * Reads the case from the device's database. The tests check it apart from `openCase`, the copy in
 * memory, because a lock must reach both.
 */
const stored = () => caseDetailFull.selectUnConfirmed(me, openCase.id);
/**
 * Searches the present `rows`, so after `load` or `lookUp` it returns the new row. The cast hides
 * the undefined that an unknown id gives.
 */
const find = (id: number) => rows.find(({ line }) => line.caseUsageItemId === id) as PriceRow;
const summary = () =>
  rows.map(({ line, choice, updatedPrice, code }) => [line.caseUsageItemId, choice, updatedPrice, code.id]);

/**
 * Replaces the rows by the prices from the server, without contract prices. If the download fails,
 * the assignment is not reached and the old rows stay.
 */
async function load(): Promise<void> {
  rows = (await getPricingUpdates(openCase, always)) ?? [];
}

/**
 * Needs the rows of an earlier `load`, because the contract prices are added to these rows.
 */
const askContracts = (isAwaited: () => boolean) =>
  priceUpdateRequest(openCase, {
    rows,
    type: { isRevisionEnabled: 0, isCapEnabled: 0 },
    contract: undefined,
    isAwaited,
  });

/**
 * Also selects the contract prices that it finds, so `send` can follow without `choosePrice`.
 */
async function lookUp(): Promise<void> {
  rows = (await askContracts(always)) ?? [];
}

/**
 * Stores the choice on the device and returns the chosen row, but does not assign it to `rows`. A
 * test that needs the row later must keep the result.
 */
async function choosePrice(row: PriceRow, choice: PriceChoice): Promise<PriceRow> {
  const chosen = withChoice(row, choice);
  await storeChoice(openCase, chosen);
  return chosen;
}

/**
 * The set names the units whose row has the contract price selected. Prices such as zero are sent
 * too, but their ids are not in the set.
 */
const send = () =>
  sendPrices(
    openCase,
    new Set(rows.filter(({ choice }) => choice === 'updated').map(({ line }) => line.caseUsageItemId)),
  );

/** Loses the second download. The app downloads the case before and after it sends the prices. */
async function failSecondFetch(): Promise<void> {
  // This order changes nothing in the reply. It uses up the first download, so that the status 500
  // hits the second one.
  await company.dev('reply', { service: 'getCaseService' });
  await company.dev('reply', { service: 'getCaseService', status: 500 });
}

beforeAll(async () => {
  company = await openCompany();
});
afterAll(() => company.close());

// The order matters: `open` needs the case that `prepareDevice` has downloaded, and `load` needs
// the open case. Each test starts from a reset server, because many tests change its case.
beforeEach(async () => {
  await prepareDevice(company);
  openCase = await open();
  await load();
});

test('lists each unit once, in the order of the server, with its price from contracts and caps', async () => {
  expect(summary()).toEqual([
    [400001, 'selling', undefined, 0],
    [400002, 'selling', undefined, 48300033],
    [400003, 'selling', undefined, 731873282],
    [400004, 'selling', undefined, 0],
    [400005, 'selling', undefined, 0],
    [400006, 'selling', undefined, 0],
  ]);
  await lookUp();
  expect(summary()).toEqual([
    [400001, 'updated', 2456.5, 811],
    [400002, 'updated', 2456.5, 811],
    // The code of an explanted unit stays the same.
    [400003, 'selling', undefined, 731873282],
    [400004, 'updated', 178.93, 0],
    [400005, 'updated', 178.93, 0],
    [400006, 'selling', undefined, 0],
  ]);
  // A reply without prices. `lookUp` passes on the rows that still hold 2456.5 and 178.93, so this
  // shows that old contract prices are cleared, and that none of them remains to be sent.
  await company.dev('reply', { service: 'getCappedContractPricing', body: {} });
  await lookUp();
  expect(rows.map(({ updatedPrice }) => updatedPrice)).toEqual(rows.map(() => undefined));
  expect(await selectChanged(openCase)).toEqual([]);
});

// `load` returns rows without contract prices, so `chooseAgain` cannot repeat the choice 'updated'
// for 400004. It falls back to the selling price and also takes back the choice that `choosePrice`
// had stored.
test('drops a chosen contract price that the contracts no longer contain', async () => {
  await lookUp();
  const chosen = await choosePrice(find(400004), 'updated');
  await load();
  rows = await chooseAgain(openCase, rows, [chosen]);
  expect([find(400004).choice, find(400004).updatedPrice]).toEqual(['selling', undefined]);
  expect(await selectChanged(openCase)).toEqual([]);
});

// Unit 400001 keeps code 811 when its selling price is chosen, so it lacks no code. Unit 400004
// has code 0 with the contract price; another price empties the code, and the user must then
// select one.
test('requires a code for any other price than the contract price, except for units with a cap', async () => {
  await lookUp();
  const cap = await choosePrice(find(400001), 'selling');
  expect([cap.code.id, lacksCode(cap)]).toEqual([811, false]);
  const plain = await choosePrice(find(400004), 'selling');
  expect([plain.code.id, lacksCode(plain), isCodeDue(plain)]).toEqual(['', true, true]);
  expect((await codesFor(openCase, plain, true)).map(({ id }) => id)).toEqual([811, 812, 814]);
  const coded = { ...plain, code: { id: 814, name: 'Trial product' } };
  expect([lacksCode(coded), isCodeDue(coded)]).toEqual([false, false]);
  // The id 0 counts as a missing code here, although the same id is valid together with the
  // contract price.
  expect(lacksCode({ ...plain, code: { id: 0, name: 'Not Applicable' } })).toBe(true);
  // Choosing the contract price restores the code of the contract.
  expect((await choosePrice(coded, 'updated')).code.id).toBe(0);

  // `storeZeros` writes to the device and `withZeros` changes the rows. Both get the same rows, so
  // that device and screen agree.
  await storeZeros(openCase, rows);
  rows = withZeros(rows);
  const zeroed = rows.filter(({ choice }) => choice === 'zero');
  // Units 400004 and 400005 keep their contract price, and 400006 its selling price. The explanted
  // unit 400003 loses its former code 731873282, so it needs a new one.
  expect(zeroed.map(({ line, code }) => [line.caseUsageItemId, code.id])).toEqual([
    [400001, 811],
    [400002, 811],
    [400003, ''],
  ]);
  // Five lines, not six: 400006 keeps its selling price, which is no change. Unit 400005 is in the
  // list although the test did not choose its price, because `lookUp` had selected it.
  expect((await selectChanged(openCase)).map((line) => [line.updatedPrice, line.discrepancyCode])).toEqual([
    [0, 811],
    [0, 811],
    [0, ''],
    [178.93, 0],
    [178.93, 0],
  ]);
});

// The upload succeeds, but the download after it answers with status 500. The status 3 and the new
// total on the device therefore cannot come from that download, and `send` must not fail because
// of it.
test('locks the case on the device after the server has accepted the prices, even if the download fails', async () => {
  await choosePrice(find(400001), 'zero');
  await failSecondFetch();
  await send();
  expect(onServer(company)).toMatchObject({ usageStatus: 3, usage: [{ price: 0 }, {}, {}, {}, {}, {}] });
  expect(await stored()).toMatchObject({ usageStatus: 3, totalPrice: 4033.5 });
  expect(openCase).toMatchObject({ usageStatus: 3, record: { totalPrice: 4033.5 } });
  // The query joins two columns: usageStatus 3 and updateDetail 1 give '31'.
  expect(await column('SELECT usageStatus || updateDetail FROM caseHeaders')).toEqual(['31']);
  expect(await selectChanged(openCase)).toEqual([]);
});

test('sends all values of the contract back to the server, together with the price of the unit', async () => {
  const { catalog } = find(400001).line;
  // The values differ from each other, so a swapped field shows in the sent text. The server
  // expects another order than the contract has: 811 is the tenth value here but the third one in
  // the sent text. The value 2 is not sent.
  const ofContract = [
    12.5,
    'Deal',
    2,
    400001,
    3,
    'Cap',
    400002,
    11,
    'charge',
    811,
    't1',
    't2',
    'yes',
    'words',
  ];
  const prices = [[catalog, ...ofContract].join('||')];
  await company.dev('reply', { service: 'getCappedContractPricing', body: { prices } });
  // The reply holds a price for one unit, so one line is sent although the case has six units.
  await lookUp();
  await send();
  const sent = (await company.requests()).find(({ service }) => service === 'updateCaseUsagePricing');
  expect(sent?.parameters.data).toEqual([
    '400001||12.5||811||Deal||11||3||Cap||400002||charge||t1||t2||yes||words||false',
  ]);
});

// In all four cases the app cannot tell that the server has accepted the prices. The status stays
// 1 on the device and in memory, and the stored choice remains. Each order spoils one reply, so
// the second `send` succeeds.
test.each([
  ['the server answers with an error', { body: { faultstring: 'Closed' } }],
  ['the server answers with null', { body: null }],
  ['the server answers with an object instead of a list', { body: { ok: 1 } }],
  ['the request was lost', { drop: 'before' }],
])('does not lock the case, and can send the prices again, if %s', async (_, order) => {
  await choosePrice(find(400001), 'zero');
  await company.dev('reply', { service: 'updateCaseUsagePricing', ...order });
  await expect(send()).rejects.toMatchObject({ number: 2061 });
  expect(await stored()).toMatchObject({ usageStatus: 1 });
  expect(openCase.usageStatus).toBe(1);
  expect(await selectChanged(openCase)).toHaveLength(1);
  await send();
  expect(onServer(company)).toMatchObject({ usageStatus: 3 });
});

// With 'after', the server handles the upload and then the answer is lost. The first `send`
// reports 2061 although the prices have arrived. The second one finds the case locked when it
// downloads it, and does not upload again.
test('sends the prices only once if the answer is lost', async () => {
  await choosePrice(find(400001), 'zero');
  await company.dev('reply', { service: 'updateCaseUsagePricing', drop: 'after' });
  await failSecondFetch();
  await expect(send()).rejects.toMatchObject({ number: 2061 });
  await send();
  expect(openCase.usageStatus).toBe(3);
  expect(await stored()).toMatchObject({ usageStatus: 3 });
  const sent = (await company.requests()).filter(({ service }) => service === 'updateCaseUsagePricing');
  expect(sent).toHaveLength(1);
});

// A reply that is no list gives the error 2067, and a result that nobody awaits gives undefined.
// In neither case may the stored choice of zero be lost.
test('keeps the stored prices if the new prices are not a list, or arrive too late', async () => {
  await choosePrice(find(400001), 'zero');
  await company.dev('reply', { service: 'getCaseUsagePricing', body: { ok: 1 } });
  await expect(load()).rejects.toMatchObject({ number: 2067 });
  expect(await getPricingUpdates(openCase, () => false)).toBeUndefined();
  expect(await askContracts(() => false)).toBeUndefined();
  expect(await selectChanged(openCase)).toHaveLength(1);
});

test('sends prices that the server already has, because only the upload locks the case', async () => {
  // `onServer` returns the server's own object, so the assignment changes the server, and the
  // later check sees what `send` has done.
  const server = onServer(company);
  const [first, ...others] = server.usage as [Unit, ...Unit[]];
  server.usage = [{ ...first, price: 0 }, ...others];
  await load();
  await choosePrice(find(400001), 'zero');
  await send();
  expect(server.usageStatus).toBe(3);
});

// With 'before', the request does not reach the server. The assignment then imitates its late
// arrival: status 3 and price 0. The server's prices match the stored choice, so `send` returns
// undefined. The one counted request is the lost one.
test('does not send the prices again if a request that seemed lost has reached the server', async () => {
  await choosePrice(find(400001), 'zero');
  await company.dev('reply', { service: 'updateCaseUsagePricing', drop: 'before' });
  await expect(send()).rejects.toMatchObject({ number: 2061 });
  const server = onServer(company);
  const [first, ...others] = server.usage as [Unit, ...Unit[]];
  Object.assign(server, { usageStatus: 3, usage: [{ ...first, price: 0 }, ...others] });
  expect(await send()).toBeUndefined();
  const sent = (await company.requests()).filter(({ service }) => service === 'updateCaseUsagePricing');
  expect([openCase.usageStatus, sent.length]).toEqual([3, 1]);
});

// The stored choice for 400002 differs from the locked prices, so `send` returns the server's rows
// instead of undefined. The status of the open case follows the server: 2 for the office, 3
// otherwise.
test.each(['another user', 'the office', 'an earlier attempt'])(
  'shows the prices that %s has locked, and does not replace them',
  async (who) => {
    const server = onServer(company);
    if (who === 'an earlier attempt') {
      await choosePrice(find(400001), 'zero');
      await company.dev('reply', { service: 'updateCaseUsagePricing', drop: 'after' });
      await failSecondFetch();
      await expect(send()).rejects.toMatchObject({ number: 2061 });
      await choosePrice(find(400002), 'zero');
    } else {
      await choosePrice(find(400002), 'zero');
      server.usageStatus = who === 'the office' ? 2 : 3;
    }
    // `server` is a live object. Without a copy, the checks below would compare it with itself.
    const before = structuredClone({ usageStatus: server.usageStatus, usage: server.usage });
    const present = await send();
    expect(present?.map(({ line }) => line.price)).toEqual(before.usage.map(({ price }) => price));
    expect(server).toMatchObject(before);
    expect(openCase.usageStatus).toBe(before.usageStatus);
  },
);

// The added unit exists on the server but not on the device. `load` skips its price, so six rows
// remain, and `lacksUnits` reports the difference.
test('notices that another user has added a unit, because the server has a price for this unit', async () => {
  expect(await lacksUnits(openCase)).toBe(false);
  const server = onServer(company);
  server.usage = [...server.usage, ...server.usage.slice(0, 1).map((line) => ({ ...line, id: 499_999 }))];
  await load();
  expect(rows).toHaveLength(6);
  expect(await lacksUnits(openCase)).toBe(true);
});

// The first `send` returns the present rows and leaves the status at 1, so the user can see the
// change. After `chooseAgain` has applied the choice to these rows, the second `send` finds
// nothing new and locks the case.
test.each(['adds a unit', 'agrees on another price'])(
  "does not lock the prices if another user %s, but shows this change and keeps the user's choice",
  async (change) => {
    const chosen = await choosePrice(find(400001), 'zero');
    const server = onServer(company);
    const [first, ...others] = server.usage as [Unit, ...Unit[]];
    server.usage = change.startsWith('adds')
      ? [first, ...others, { ...first, id: 499_999 }]
      : [first, ...others.map((line) => ({ ...line, price: 7.25 }))];
    const present = await send();
    expect(present?.map(({ line }) => [line.caseUsageItemId, line.price])).toEqual(
      server.usage.map(({ id, price }) => [id, price]),
    );
    expect([server.usageStatus, openCase.usageStatus]).toEqual([1, 1]);
    rows = await chooseAgain(openCase, present ?? [], [chosen]);
    expect(find(400001).choice).toBe('zero');
    expect(await send()).toBeUndefined();
    expect(server).toMatchObject({ usageStatus: 3, usage: [{ price: 0 }, ...server.usage.slice(1)] });
  },
);

// Without the present prices, the app cannot know whether another user has changed them, so the
// upload must not start.
test('does not send the prices if the present prices of the server cannot be downloaded', async () => {
  await choosePrice(find(400001), 'zero');
  await company.dev('reply', { service: 'getCaseUsagePricing', drop: 'before' });
  await expect(send()).rejects.toMatchObject({ number: 2061 });
  expect((await company.requests()).map(({ service }) => service)).not.toContain('updateCaseUsagePricing');
});

const line = {
  caseUsageItemId: 501,
  updatedPrice: 12.5,
  discrepancyCode: 4,
  contractName: 'Deal "A"',
  priceLookupPrice: 11,
  capTypeId: 2,
  capItemType: 'B',
  capCaseUsageItemId: '7',
  upChargeValue: '1',
  tierIndex: '2',
  tierIndexUI: '3',
  isPriceLookUp: '',
  capItemTypeAndDescription: 'B: screw',
} as PriceLine;
const plain = { contractName: '', priceLookupPrice: null, capTypeId: 0, capItemType: null } as const;

// The texts show how empty values are packed. A missing `priceLookupPrice` becomes 'null', whether
// it is null or ''. A `capTypeId` of 0 becomes an empty field, but a price of 0 stays '0'. Without
// the contract price, the four fields after '7' are 'null'. The last field is 'true' just in the
// second case, where the line has contract values but another price is sent.
test.each([
  [line, true, '501||12.5||4||Deal "A"||11||2||B||7||1||2||3||||B: screw||false'],
  [line, false, '501||12.5||4||Deal "A"||11||2||B||7||null||null||null||null||B: screw||true'],
  [
    { ...line, ...plain, updatedPrice: 0, discrepancyCode: '' },
    false,
    '501||0||||||null||||||7||null||null||null||null||B: screw||false',
  ],
  [
    { ...line, ...plain, priceLookupPrice: '', upChargeValue: null },
    true,
    '501||12.5||4||||null||||||7||null||2||3||||B: screw||false',
  ],
])('packs a price for the server (contract price: $1) as $2', (price, isUpdated, text) => {
  expect(packPrice(price, isUpdated)).toBe(text);
});
