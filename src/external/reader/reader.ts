/**
 * Reads barcodes from pictures in a web worker, because a picture can take seconds and would block the page. Close the
 * reader after use to free its memory.
 */
import { callWorker } from './calls.ts';
import type { FoundCode } from './findings.ts';
import type { TileScales } from './sheet.ts';

export type ReaderRequest =
  { readonly frame: ImageBitmap } | { readonly picture: Blob; readonly scales: TileScales };

/** The barcodes in a picture of the camera. All values are in pixels. */
export interface Picture {
  readonly width: number;
  readonly height: number;
  readonly codes: readonly FoundCode[];
}

/** Wait for each result before you pass the next picture. */
interface Reader {
  readFrame(frame: ImageBitmap): Promise<Picture>;
  /** Returns all barcodes of a sticker sheet, after about ten seconds at most. */
  readSheet(picture: Blob, scales: TileScales): Promise<readonly FoundCode[]>;
  close(): void;
}

export function openReader(): Reader {
  const { ask, close } = callWorker(new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' }));
  return {
    readFrame: (frame) => ask({ frame } satisfies ReaderRequest, [frame]),
    readSheet: (picture, scales) => ask({ picture, scales } satisfies ReaderRequest),
    close,
  };
}
