/** The reader that works on frames of the camera and on whole pictures alike. Its program is a file of the app. */
import { prepareZXingModule, type ReaderOptions, type ReadResult, readBarcodes } from 'zxing-wasm/reader';
import program from 'zxing-wasm/reader/zxing_reader.wasm?url';
import type { FoundCode } from './findings.ts';
import type { Point } from './places.ts';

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

/** Where it lies is for the caller to say, who knows from which part of a picture it comes. */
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
