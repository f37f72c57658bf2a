/**
 * Runs ZBar and ZXing, the two programs that read barcodes. Each has its own web worker, so that both read a picture at
 * the same time, while the next picture is drawn.
 */
import type { ReadResult } from 'zxing-wasm/reader';
import { callWorker } from './calls.ts';
import type { LineReading } from './findings.ts';
import type { Brightness } from './places.ts';
import type { ProgramRequest } from './programWorker.ts';

/** Converts a picture to grey with the same formula as ZBar. */
function toGray({ width, height, data }: ImageData): Brightness {
  const values = new Uint8Array(width * height);
  for (let index = 0, place = 0; index < values.length; index++, place += 4) {
    const [red, green, blue] = [data[place] as number, data[place + 1] as number, data[place + 2] as number];
    values[index] = (19595 * red + 38469 * green + 7472 * blue) >> 16;
  }
  return { width, height, values };
}

function openProgram() {
  const { ask } = callWorker(new Worker(new URL('./programWorker.ts', import.meta.url), { type: 'module' }));
  return <Result>(request: ProgramRequest, buffer: ArrayBuffer) => ask<Result>(request, [buffer]);
}

/**
 * Returns what ZBar and ZXing find in a picture. The caller cannot use the pixels afterwards: they are moved to the
 * workers, because a phone has too little memory for copies.
 */
export type ReadWithBoth = (pixels: ImageData) => Promise<[LineReading[], ReadResult[]]>;

export function openPrograms(): ReadWithBoth {
  const [askForLines, askForAll] = [openProgram(), openProgram()];
  return (pixels) => {
    const gray = toGray(pixels);
    const { width, height, data } = pixels;
    return Promise.all([
      askForLines<LineReading[]>({ gray }, gray.values.buffer),
      // A whole `ImageData` object would be copied instead of moved.
      askForAll<ReadResult[]>({ width, height, data }, data.buffer),
    ]);
  };
}
