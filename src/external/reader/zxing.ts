/** Reads barcodes of all types with ZXing. */
import { prepareZXingModule, type ReaderOptions, type ReadResult, readBarcodes } from 'zxing-wasm/reader';
import program from 'zxing-wasm/reader/zxing_reader.wasm?url';
import type { FoundCode } from './findings.ts';
import type { Point } from './places.ts';

// By default, ZXing downloads its program from a public server. Load it from the app's own files instead.
prepareZXingModule({ overrides: { locateFile: () => program } });

const options: ReaderOptions = {
  formats: ['Code128', 'Code39Std', 'Code93', 'DataMatrix', 'QRCode'],
  // Other modes remove the separators between GS1 fields.
  textMode: 'Plain',
  tryInvert: false,
};

export const readPixels = (pixels: ImageData, more?: ReaderOptions): Promise<ReadResult[]> =>
  readBarcodes(pixels, { ...options, ...more });

/** Converts a result of ZXing. `place` converts the positions if only a part of the picture was read. */
export function toFound(
  { text, symbology, contentType, position }: ReadResult,
  place: (point: Point) => Point,
): FoundCode {
  const kind = symbology === 'QRCode' ? 'QR' : symbology === 'DataMatrix' ? 'matrix' : 'line';
  const isGS1 = contentType === 'GS1';
  const { topLeft, topRight, bottomRight, bottomLeft } = position;
  const corners = {
    topLeft: place(topLeft),
    topRight: place(topRight),
    bottomRight: place(bottomRight),
    bottomLeft: place(bottomLeft),
  };
  return { text, kind, isGS1, isPlain: !isGS1, corners };
}
