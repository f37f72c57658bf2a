/** The reader that works on frames of the camera and on whole pictures alike. Its program is a file of the app. */
import { prepareZXingModule, type ReaderOptions, type ReadResult, readBarcodes } from 'zxing-wasm/reader';
import program from 'zxing-wasm/reader/zxing_reader.wasm?url';

// Left to itself, it would fetch the program from a public host.
prepareZXingModule({ overrides: { locateFile: () => program } });

const options: ReaderOptions = {
  formats: ['Code128', 'Code39Std', 'Code93', 'DataMatrix', 'QRCode'],
  // Any other text lacks the separators between the fields of GS1.
  textMode: 'Plain',
  tryInvert: false,
};

export const readPixels = (pixels: ImageData, more?: ReaderOptions): Promise<ReadResult[]> =>
  readBarcodes(pixels, { ...options, ...more });
