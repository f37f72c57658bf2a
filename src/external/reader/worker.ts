/** Reads pictures beside the page, one after another. */
import { answerCalls } from './calls.ts';
import type { Picture, ReaderRequest } from './reader.ts';
import { readSheet } from './sheet.ts';
import { createSurface } from './surface.ts';
import { readPixels, toFound } from './zxing.ts';

const surface = createSurface();

function pixelsOf(frame: ImageBitmap): ImageData {
  const { width, height } = frame;
  // Also clears it, so only for a camera that has been turned.
  if (surface.canvas.width !== width || surface.canvas.height !== height) {
    Object.assign(surface.canvas, { width, height });
  }
  surface.drawImage(frame, 0, 0);
  frame.close();
  return surface.getImageData(0, 0, width, height);
}

async function readFrame(frame: ImageBitmap): Promise<Picture> {
  const { width, height } = frame;
  const codes = await readPixels(pixelsOf(frame));
  return { width, height, codes: codes.map((code) => toFound(code)) };
}

answerCalls<ReaderRequest>((request) =>
  'frame' in request ? readFrame(request.frame) : readSheet(request.picture, request.scales),
);
