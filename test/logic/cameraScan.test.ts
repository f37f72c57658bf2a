import { beforeEach, expect, test, vi } from 'vitest';
import { type EnteredTexts, identify, type ScanOutcome } from '../../src/bl/scans/scannedItem.ts';
import { localEntries } from '../../src/platform/localStorage.ts';
import { openCameraView } from '../../src/ui/camera/cameraView.ts';
import { scanTagsWithCamera, scanWithCamera } from '../../src/ui/scans/cameraScan.ts';
import { type Barcode, foundAt, inOneLine, item, plain } from '../labels.ts';
import { fillCatalog, settings, size } from './labelFilm.ts';

vi.mock(import('../../src/ui/camera/cameraView.ts'), async (original) => ({
  ...(await original()),
  openCameraView: vi.fn(),
}));

let entered: string[] = [];

/** Accepts every identified item, and adds it to `entered`. */
async function submit(texts: EnteredTexts): Promise<ScanOutcome> {
  const found = await identify(texts, settings).catch((error) => error);
  if (found instanceof Error) return { result: 'refused', errors: [found as never] };
  entered.push(texts.rfid || `${found.catalog}/${found.lotCode}`);
  return { result: 'written', item: found };
}

/** Shows each barcode to the camera for a second, and then closes the camera view. */
async function show(codes: readonly Barcode[], scan = scanWithCamera): Promise<void> {
  vi.mocked(openCameraView).mockImplementationOnce(async ({ onPicture }) => {
    for (const [index, code] of codes.entries()) {
      for (let time = 0; time < 1000; time += 100) {
        await onPicture({ ...size, codes: [foundAt(code, 500, 300)] }, index * 1000 + time);
      }
    }
  });
  await scan({ settings, unknownItem: 2053, submit });
}

beforeEach(async () => {
  await fillCatalog();
  localEntries.setItem('cameraWarning', '1');
  entered = [];
});

const gtin = '00012345600029';

test.each<[string, Barcode, number, text: RegExp]>([
  ['a GTIN that is not in the catalog', ['gs1-128', `(01)${gtin}`], 2053, new RegExp(gtin)],
  [
    'a GTIN that is not in the catalog, in a barcode with its lot',
    ['gs1-128', `(01)${gtin}(10)L7`],
    2053,
    new RegExp(gtin),
  ],
  ['an item without its lot', item('VPK-F03'), 2027, /expecting Lot code.*\nVPK-F03 was not added/],
  ['a number in a plain barcode', plain('240-7'), 2027, /^240-7 was not added: the other barcode/],
])('ends the scanning with a message about %s', async (_, code, number, text) => {
  await expect(show([code])).rejects.toMatchObject({ number, text: expect.stringMatching(text) });
  expect(entered).toEqual([]);
});

test("enters a label that contains only the maker's number when the user closes the camera view", async () => {
  await show([['gs1-128', '(240)AB-1']]);
  expect(entered).toEqual(['AB-1/']);
});

test('ignores a GTIN with a wrong check digit, because it was misread', async () => {
  await show([['gs1-128', '(01)48005353100074(10)L7'], inOneLine('VPK-F03', 'LA')]);
  expect(entered).toEqual(['VPK-F03/LA']);
});

test('reads the number and the lot from two lines in one barcode', async () => {
  await show([['qrcode', 'AB-1\rL3']]);
  expect(entered).toEqual(['AB-1/L3']);
});

test('enters only barcodes that can be RFID tags when the user scans tags', async () => {
  await show(
    [inOneLine('VPK-F03', 'LA'), ['qrcode', '3034AB'], plain('x'), plain('901')],
    scanTagsWithCamera,
  );
  expect(entered).toEqual(['3034AB', '901']);
});

test('shows the requirements for the camera, instead of the camera, at the first tap on a device', async () => {
  localEntries.removeItem('cameraWarning');
  await expect(show([])).rejects.toMatchObject({ number: 2026 });
  await show([]);
  expect(entered).toEqual([]);
});
