/** Reads pictures beside the page, one after another. */
import type { ReaderReply, ReaderRequest } from './reader.ts';
import { readPixels } from './zxing.ts';

/** The same surface for every frame: each new one would take room that the browser gives back late. */
const surface = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true });

function pixelsOf(frame: ImageBitmap): ImageData {
  if (!surface) throw new Error('There is no surface to draw on.');
  const { width, height } = frame;
  // Also clears it, so only for a camera that has been turned.
  if (surface.canvas.width !== width || surface.canvas.height !== height) {
    Object.assign(surface.canvas, { width, height });
  }
  surface.drawImage(frame, 0, 0);
  frame.close();
  return surface.getImageData(0, 0, width, height);
}

/** From top to bottom, as labels name the item first. */
async function readFrame(frame: ImageBitmap): Promise<string[]> {
  const codes = await readPixels(pixelsOf(frame));
  return codes
    .sort((one, other) => one.position.topLeft.y - other.position.topLeft.y)
    .map(({ text }) => text);
}

async function answer({ frame }: ReaderRequest): Promise<ReaderReply> {
  try {
    return { texts: await readFrame(frame) };
  } catch (error) {
    return { message: String(error) };
  }
}

self.onmessage = async ({ data }: MessageEvent<ReaderRequest>) => self.postMessage(await answer(data));
