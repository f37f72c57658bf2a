/**
 * Uses ZBar to read linear barcodes (not QR or Data Matrix codes). Because of its licence, the program of ZBar must be
 * a separate file in the built app.
 */
import {
  scanGrayBuffer,
  setModuleArgs,
  ZBarConfigType,
  ZBarOrientation,
  ZBarScanner,
  ZBarSymbolType,
} from '@undecaf/zbar-wasm';
import program from '@undecaf/zbar-wasm/dist/zbar.wasm?url';
import type { LineReading } from './findings.ts';
import type { Brightness, Line, Point } from './places.ts';

setModuleArgs({ locateFile: () => program });

async function createScanner(): Promise<ZBarScanner> {
  const scanner = await ZBarScanner.create();
  scanner.setConfig(ZBarSymbolType.ZBAR_NONE, ZBarConfigType.ZBAR_CFG_ENABLE, 0);
  for (const type of [ZBarSymbolType.ZBAR_CODE128, ZBarSymbolType.ZBAR_CODE39]) {
    scanner.setConfig(type, ZBarConfigType.ZBAR_CFG_ENABLE, 1);
  }
  return scanner;
}

let scanner: Promise<ZBarScanner> | undefined;

const isBackwards = (orientation: ZBarOrientation) =>
  orientation === ZBarOrientation.ZBAR_ORIENT_DOWN || orientation === ZBarOrientation.ZBAR_ORIENT_LEFT;

/**
 * Returns the lines across the barcodes. ZBar reads the rows of a picture alternately forwards and backwards, and
 * reports the last point of a barcode in each row. So two neighbouring rows show both ends of the barcode.
 */
function linesOf(ends: readonly Point[], orientation: ZBarOrientation): Line[] {
  const isLevel =
    orientation === ZBarOrientation.ZBAR_ORIENT_UP || orientation === ZBarOrientation.ZBAR_ORIENT_DOWN;
  const [along, across] = isLevel ? (['x', 'y'] as const) : (['y', 'x'] as const);
  return ends.flatMap((end, index) => {
    const before = ends[index - 1];
    if (!before || Math.abs(end[across] - before[across]) !== 1) return [];
    const [near, far] = end[across] % 2 === 0 ? [before, end] : [end, before];
    if (near[along] >= far[along]) return [];
    return [isBackwards(orientation) ? { from: far, to: near } : { from: near, to: far }];
  });
}

export async function readLines({ width, height, values }: Brightness): Promise<LineReading[]> {
  scanner ??= createScanner();
  const symbols = await scanGrayBuffer(values.buffer, width, height, await scanner);
  return symbols.map((symbol) => ({
    text: symbol.decode(),
    lines: linesOf(symbol.points, symbol.orientation),
  }));
}
