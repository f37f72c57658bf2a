/**
 * The surface on which a person signs. Its size depends on the page, and changes when the phone is turned. The strokes
 * are stored for a fixed size, `signatureSize`, so that they can be drawn on a surface of any size.
 */
import type { PointGroup } from 'signature_pad';

export const signatureSize = { width: 250, height: 100 };

/** The position of the signing line, as a fraction of the surface's height. */
const lineAt = 0.8;

export interface SignaturePad {
  clear(): void;
  lock(): void;
  /** Clears the surface. Call this when the page is closed, because the next signature uses the same surface. */
  close(): void;
}

interface Surface {
  readonly width: number;
  readonly height: number;
}

function moved(strokes: readonly PointGroup[], factor: number, right: number, down: number): PointGroup[] {
  return strokes.map((stroke) => ({
    ...stroke,
    dotSize: stroke.dotSize * factor,
    minWidth: stroke.minWidth * factor,
    maxWidth: stroke.maxWidth * factor,
    points: stroke.points.map((point) => ({
      ...point,
      x: point.x * factor + right,
      y: point.y * factor + down,
    })),
  }));
}

/** Scales stored strokes to the surface, and moves them to its signing line. */
function toSurface(strokes: readonly PointGroup[], { width, height }: Surface): PointGroup[] {
  const zoom = Math.min(width / signatureSize.width, height / signatureSize.height);
  const right = (width - signatureSize.width * zoom) / 2;
  return moved(strokes, zoom, right, (height - signatureSize.height * zoom) * lineAt);
}

/** The distance between the strokes and the edge of `signatureSize`. */
const margin = 4;

/**
 * Scales drawn strokes to `signatureSize`. Only the strokes must fit, not the whole surface. Otherwise the letters from
 * a very high or very wide surface would become too small to read.
 */
export function toKeptSize(strokes: readonly PointGroup[], { width, height }: Surface): PointGroup[] {
  const points = strokes.flatMap((stroke) => stroke.points);
  if (points.length === 0) return [];
  const extent = (values: readonly number[]) => ({ start: Math.min(...values), end: Math.max(...values) });
  const across = extent(points.map(({ x }) => x));
  const down = extent(points.map(({ y }) => y));
  const fitting = ({ start, end }: typeof across, kept: number) =>
    (kept - 2 * margin) / Math.max(1, end - start);
  const factor = Math.min(
    Math.max(signatureSize.width / width, signatureSize.height / height),
    fitting(across, signatureSize.width),
    fitting(down, signatureSize.height),
  );
  /** Returns how far to move the strokes: the wanted distance, or the nearest distance at which they fit. */
  const shift = ({ start, end }: typeof across, kept: number, wanted: number) =>
    Math.min(Math.max(wanted, margin - start * factor), kept - margin - end * factor);
  const right = (signatureSize.width - width * factor) / 2;
  const lower = (signatureSize.height - height * factor) * lineAt;
  return moved(
    strokes,
    factor,
    shift(across, signatureSize.width, right),
    shift(down, signatureSize.height, lower),
  );
}

/** Shows the stored strokes, if there are any. Calls `onStroke` with all strokes after each new stroke. */
export async function openSignaturePad(
  canvas: HTMLCanvasElement,
  strokes: string,
  onStroke: (strokes: string) => void,
): Promise<SignaturePad> {
  const { default: Pad } = await import('signature_pad');
  const pad = new Pad(canvas);
  let kept: PointGroup[] = strokes ? JSON.parse(strokes) : [];
  let surface: Surface = signatureSize;
  let isDrawing = false;

  function keep(): void {
    isDrawing = false;
    kept = toKeptSize(pad.toData(), surface);
    onStroke(JSON.stringify(kept));
  }

  function fillSurface(): void {
    const { offsetWidth: width, offsetHeight: height } = canvas;
    // The surface has no size when its page is not shown.
    if (width === 0 || height === 0) return;
    if (isDrawing) {
      // If the phone is turned during a stroke, the rest would be drawn in the wrong place. So the stroke ends here.
      pad.off();
      pad.on();
      keep();
    }
    surface = { width, height };
    const density = window.devicePixelRatio;
    canvas.width = width * density;
    canvas.height = height * density;
    canvas.getContext('2d')?.scale(density, density);
    const zoom = Math.min(width / signatureSize.width, height / signatureSize.height);
    pad.minWidth = 0.5 * zoom;
    pad.maxWidth = 2.5 * zoom;
    pad.fromData(toSurface(kept, surface));
  }

  fillSurface();
  const resizing = new ResizeObserver(fillSurface);
  resizing.observe(canvas);
  pad.addEventListener('beginStroke', () => {
    isDrawing = true;
  });
  pad.addEventListener('endStroke', keep);
  const clear = () => {
    kept = [];
    pad.clear();
  };
  return {
    clear,
    lock: () => pad.off(),
    close() {
      resizing.disconnect();
      clear();
      pad.off();
    },
  };
}
