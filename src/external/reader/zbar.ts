/** The second reader of line codes. Under a licence of its own, so its program stays a file of its own. */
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
 * It goes through the picture line by line, there and back, and notes the end at which it leaves a code: the far one on
 * even lines, the near one on odd lines. So the ends from two neighbouring lines are those of one code, also where
 * several have the same text.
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
