/** The web worker that reads pictures, one after another. */
import { answerCalls } from './calls.ts';
import type { Point } from './places.ts';
import type { Picture, ReaderRequest } from './reader.ts';
import { readSheet } from './sheet.ts';
import { createSurface } from './surface.ts';
import { readPixels, toFound } from './zxing.ts';

const surface = createSurface();

/**
 * The longer side of every second picture, in pixels. In dim light, some barcodes can only be read in a smaller
 * picture, which also takes half the time. The other pictures keep their full size, for the thin bars of long barcodes.
 */
const smallerSide = 1280;
let isSmaller = false;

function pixelsOf(frame: ImageBitmap, scale: number): ImageData {
  const { width, height } = frame;
  // Setting the size also clears the canvas, so only do this if the size has changed.
  if (surface.canvas.width !== width || surface.canvas.height !== height) {
    Object.assign(surface.canvas, { width, height });
  }
  const [drawnWidth, drawnHeight] = [Math.round(width * scale), Math.round(height * scale)];
  surface.drawImage(frame, 0, 0, drawnWidth, drawnHeight);
  frame.close();
  return surface.getImageData(0, 0, drawnWidth, drawnHeight);
}

async function readFrame(frame: ImageBitmap): Promise<Picture> {
  const { width, height } = frame;
  isSmaller = !isSmaller;
  const scale = isSmaller ? Math.min(1, smallerSide / Math.max(width, height)) : 1;
  const codes = await readPixels(pixelsOf(frame, scale));
  const place = ({ x, y }: Point) => ({ x: x / scale, y: y / scale });
  return { width, height, codes: codes.map((code) => toFound(code, place)) };
}

answerCalls<ReaderRequest>((request) =>
  'frame' in request ? readFrame(request.frame) : readSheet(request.picture, request.scales),
);
