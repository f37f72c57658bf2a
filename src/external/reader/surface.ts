/** Creates a canvas. Draw many pictures on the same canvas, because browsers free the memory of old canvases late. */
export function createSurface(): OffscreenCanvasRenderingContext2D {
  const surface = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true });
  if (!surface) throw new Error('There is no surface to draw on.');
  return surface;
}
