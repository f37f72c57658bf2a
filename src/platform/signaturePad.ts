/**
 * The surface on which somebody signs. It is as large as its page allows; the strokes are kept for a surface of one
 * size, so that they can be drawn again anywhere.
 */
import type { PointGroup } from 'signature_pad';

export const signatureSize = { width: 250, height: 100 };

export interface SignaturePad {
  clear(): void;
  /** Nobody can draw on it any more. */
  lock(): void;
}

function scaled(strokes: readonly PointGroup[], factor: number): PointGroup[] {
  return strokes.map((stroke) => ({
    ...stroke,
    dotSize: stroke.dotSize * factor,
    minWidth: stroke.minWidth * factor,
    maxWidth: stroke.maxWidth * factor,
    points: stroke.points.map((point) => ({ ...point, x: point.x * factor, y: point.y * factor })),
  }));
}

/** Shows the strokes, if there are any. `onStroke` is given all strokes after each one that is drawn. */
export async function openSignaturePad(
  canvas: HTMLCanvasElement,
  strokes: string,
  onStroke: (strokes: string) => void,
): Promise<SignaturePad> {
  const { default: Pad } = await import('signature_pad');
  const zoom = canvas.offsetWidth / signatureSize.width;
  const density = window.devicePixelRatio;
  canvas.width = canvas.offsetWidth * density;
  canvas.height = canvas.offsetHeight * density;
  canvas.getContext('2d')?.scale(density, density);
  const pad = new Pad(canvas, { minWidth: 0.5 * zoom, maxWidth: 2.5 * zoom });
  if (strokes) pad.fromData(scaled(JSON.parse(strokes), zoom));
  pad.addEventListener('endStroke', () => onStroke(JSON.stringify(scaled(pad.toData(), 1 / zoom))));
  return { clear: () => pad.clear(), lock: () => pad.off() };
}
