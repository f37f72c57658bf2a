/**
 * The page's side of the barcode reader, which works in a worker: a picture takes it seconds. Worker and programs are
 * loaded when a reader is opened; once it is closed, the memory that they took is free again.
 */
import { callWorker } from './calls.ts';
import type { FoundCode } from './findings.ts';
import type { TileScales } from './sheet.ts';

export type ReaderRequest =
  { readonly frame: ImageBitmap } | { readonly picture: Blob; readonly scales: TileScales };

/** What is in sight, in the pixels of the camera. */
export interface Picture {
  readonly width: number;
  readonly height: number;
  readonly codes: readonly FoundCode[];
}

/** Takes one picture at a time. */
interface Reader {
  /** One frame of a film. */
  readFrame(frame: ImageBitmap): Promise<Picture>;
  /** All barcodes of a sheet of stickers, after ten seconds at the latest. */
  readSheet(picture: Blob, scales: TileScales): Promise<readonly FoundCode[]>;
  /** What is being read then rejects. */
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
