import { beforeEach, expect, test, vi } from 'vitest';
import { type EnteredTexts, identify, type ScanOutcome } from '../../src/bl/scans/scannedItem.ts';
import { executeNonQuery } from '../../src/database/commands.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { createSightings } from '../../src/external/reader/sightings.ts';
import { localEntries } from '../../src/platform/localStorage.ts';
import { openCameraView } from '../../src/ui/camera/cameraView.ts';
import { scanWithCamera } from '../../src/ui/scans/cameraScan.ts';
import { emptyTables } from './caseSample.ts';

vi.mock(import('../../src/ui/camera/cameraView.ts'), async (original) => ({
  ...(await original()),
  openCameraView: vi.fn(),
}));

const gtin = '00012345600012';
const otherGtin = '00012345600036';
const unknown = '00012345600029';
const settings = {
  gs1AI2s: '01,10,17,21',
  gs1AI3s: '240',
  useSerialNumberAsLotCode: false,
  modification: 0,
} as const;

let entered: string[] = [];

/** As an entry of a case. */
async function submit({ catalog, lot }: EnteredTexts): Promise<ScanOutcome> {
  const refusal = await identify({ catalog, lot }, settings).then(
    () => undefined,
    (error) => error,
  );
  if (refusal) return { result: 'refused', errors: [refusal] };
  entered.push(`${catalog} ${lot}`);
  const item = { catalog, lotCode: lot, description: '', gtin: '', expirationDate: '' };
  return { result: 'written', item, quantity: 1 };
}

/** The codes come into sight one after the other; then the user closes the view. Gives those that were taken. */
async function show(...codes: readonly string[]): Promise<string[]> {
  const taken: string[] = [];
  vi.mocked(openCameraView).mockImplementationOnce(async ({ onCode }) => {
    for (const code of codes) if (await onCode(code, { taken: [], others: [] })) taken.push(code);
  });
  await scanWithCamera({ settings, unknownItem: 2053, submit });
  return taken;
}

beforeEach(async () => {
  await emptyTables();
  currentSession.save({ ...currentSession.select(), customer: 'north', userId: 7 });
  const rows = [
    `inventoryItem (userId, id, catNum, unitListPrice, capItem) VALUES (7, 1, '10-22', 1, 0)`,
    `gtinToInventoryItem VALUES (7, '${gtin}', 1)`,
    `gtinToInventoryItem VALUES (7, '${otherGtin}', 1)`,
  ];
  for (const row of rows) await executeNonQuery('customer', `INSERT INTO ${row}`);
  localEntries.setItem('cameraWarning', '1');
  entered = [];
});

test('the camera passes over what is not awaited: a lot before its item, another item before the lot', async () => {
  const [item, lot, whole] = [`01${gtin}`, '1730010010L1', `01${otherGtin}10L2`];
  expect(await show(lot, item, whole, lot, whole, 'AB-1\rL3')).toEqual([item, lot, whole, 'AB-1\rL3']);
  expect(entered).toEqual([`${item} ${lot}`, `${whole} `, 'AB-1 L3']);
});

const [item, otherItem] = [`]C101${gtin}`, `]C101${otherGtin}`];
const [lot, otherLot, serial] = [']C110L1', ']C110L2', ']C121S1'];

/** The codes stay in sight together. Gives the reasons for which some are passed over in the end. */
async function lookAt(codes: readonly string[], useSerialNumberAsLotCode = false): Promise<string> {
  let reasons: string[] = [];
  const sightings = createSightings();
  vi.mocked(openCameraView).mockImplementationOnce(async ({ onCode }) => {
    for (let now = 0; now < 3000; now += 100) {
      reasons = [];
      for (const code of sightings.see(codes, now)) {
        const taken = sightings.taken();
        const others = codes.filter((other) => other !== code && !taken.includes(other));
        const answer = await onCode(code, { taken, others });
        if (answer && 'reason' in answer) reasons.push(answer.reason);
        else if (answer) sightings.take(code);
      }
    }
  });
  const scans = { settings: { ...settings, useSerialNumberAsLotCode }, unknownItem: 2053, submit };
  await scanWithCamera(scans).catch(({ number }) => expect(number).toBe(2027));
  return reasons.join();
}

test.each<[string, readonly string[], readonly string[], isSerialLot?: boolean]>([
  ['one label with two kinds of barcodes', [item, lot, `${item}10L1|21S1`, ']C1240AB-1'], [`${item} ${lot}`]],
  ['a label without a barcode for the lot alone', [item, `${item}10L1`], [`${item} ${item}10L1`]],
  [
    'two units of one lot',
    [`${item}10L1|21S1`, `${item}10L1|21S2`],
    [`${item}10L1|21S1 `, `${item}10L1|21S2 `],
  ],
  ['HIBC and GS1 on one label', ['+H123AB1C', '+$L1LC', `${item}10L1`], ['+H123AB1C +$L1LC']],
  ['two labels side by side', [item, otherItem, otherLot, lot], []],
  ['two labels of HIBC', ['+H123AB1C', '+$L2LC', '+H123AC1C', '+$L1LC'], []],
  ['a serial number for the lot', [item, lot, serial], [`${item} ${serial}`], true],
])('all in sight at once: %s', async (_, codes, units, useSerialNumberAsLotCode = false) => {
  await lookAt(codes, useSerialNumberAsLotCode);
  expect(entered).toEqual(units);
});

test.each<[string, readonly string[], string]>([
  ['two labels', [item, otherItem, otherLot, lot], 'Several labels'],
  ['an item with a quantity', [`01${gtin}10L1|305`], gtin],
  ['an item with a quantity, beside its number', [item, `${item}10L1|305`], gtin],
  ['a label that says all in other barcodes too', [item, lot, `${item}10L1|305`], ''],
  ['a lot that is still to come', [item, ']C1305', ']C117300100'], ''],
])('the camera says why it takes nothing: %s', async (_, codes, reason) => {
  const said = await lookAt(codes);
  if (reason) expect(said).toContain(reason);
  else expect(said).toBe('');
});

test('a number that comes into sight again is not its own lot', async () => {
  expect(await show('AB-1', 'AB-1', 'L1')).toEqual(['AB-1', 'L1']);
  expect(entered).toEqual(['AB-1 L1']);
});

test('a code that says that it is GS1 is an item or a lot with one field too, and neither with a date or a quantity', async () => {
  const [item, lot, date, quantity] = [`]C101${gtin}`, ']C110LX9', ']C117300100', ']C1305'];
  const codes = [date, quantity, lot, item, date, quantity, lot, ']d2240AB-1', ']C1240AB-2', lot];
  expect(await show(...codes)).toEqual([item, lot, ']d2240AB-1', lot]);
  expect(entered).toEqual([`${item} ${lot}`, `]d2240AB-1 ${lot}`]);
});

test('scanning ends with an item that the catalog lacks, and an item without its lot is named', async () => {
  for (const code of [`01${unknown}`, `01${unknown}10L1`]) {
    await expect(show(code)).rejects.toMatchObject({ number: 2053, text: expect.stringContaining(unknown) });
  }
  await expect(show(`01${gtin}`)).rejects.toMatchObject({ number: 2027 });
  // Nothing says that this is GS1, and no number.
  await expect(show('240-7')).rejects.toMatchObject({ number: 2027 });
  expect(entered).toEqual([]);
});

test("the maker's number is all that some labels say: it is entered at the end", async () => {
  await show(']C1240AB-1');
  expect(entered).toEqual([']C1240AB-1 ']);
});

test('the first tap on a device says what to expect of the camera', async () => {
  localEntries.removeItem('cameraWarning');
  await expect(show()).rejects.toMatchObject({ number: 2026 });
  expect(await show()).toEqual([]);
});
