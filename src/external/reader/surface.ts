/** To draw on for the readers. Used again and again: what a new one takes, the browser gives back late. */
export function createSurface(): OffscreenCanvasRenderingContext2D {
  const surface = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true });
  if (!surface) throw new Error('There is no surface to draw on.');
  return surface;
}
