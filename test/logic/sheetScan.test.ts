// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { updatePhoto, type WaitingPhoto } from '../../src/bl/case/waitingPhotos.ts';
import type { StickerEntry } from '../../src/bl/scans/stickers.ts';
import { defaultPreferences, setUp } from '../../src/database/session/setUp.ts';
import { scanStickers } from '../../src/ui/usage/sheetScan.ts';
import { sampleCase } from './openCaseSample.ts';

/**
 * The item that the replaced confirmation returns. Vitest moves the mocks above this constant,
 * which works because the constant is read only when confirmSheetItems is called.
 */
const entry: StickerEntry = {
  texts: { catalog: 'AB-1', lot: 'L1', rfid: '' },
  catalog: 'AB-1',
  lotCode: 'L1',
};

vi.mock(import('../../src/ui/scans/sheetScanner.ts'), () => ({
  scanSheet: async () => ({ codes: [], picture: new Blob() }),
}));
vi.mock(import('../../src/ui/scans/sheetItems.ts'), () => ({
  confirmSheetItems: async () => ({ entries: [entry], addsPicture: true }),
}));
vi.mock(import('../../src/bl/usage/postUsageList.ts'), () => ({ postUsageList: async () => [] }));
// The rest of the module stays real. The promise of updatePhoto never settles, which stands for a
// picture that is still being sent.
vi.mock(import('../../src/bl/case/waitingPhotos.ts'), async (original) => ({
  ...(await original()),
  preparePhoto: async () => ({}) as WaitingPhoto,
  updatePhoto: vi.fn(() => new Promise<never>(() => undefined)),
}));

test('removes the overlay once the items of a sheet are stored, even if the picture is still being sent', async () => {
  setUp.set({ ...defaultPreferences, appMode: 'onLine' });
  // If scanStickers waited for the picture, this line would never finish and the test would time
  // out.
  expect(await scanStickers(sampleCase(), 1)).toEqual({ count: 1, refusals: [] });
  // Proves that sending has begun; without this the missing overlay would say nothing about a
  // pending picture.
  expect(updatePhoto).toHaveBeenCalled();
  expect(document.querySelector('.background-loader')).toBeNull();
});
