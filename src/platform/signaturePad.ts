/**
 * The surface on which somebody signs. It is as large as its page allows, and changes its size when the phone is
 * turned; the strokes are kept for a surface of one size, so that they can be drawn again anywhere.
 */
import type { PointGroup } from 'signature_pad';

export const signatureSize = { width: 250, height: 100 };

/** Of the height: where the line is on which one signs. */
const lineAt = 0.8;

export interface SignaturePad {
  clear(): void;
  /** Nobody can draw on it any more. */
  lock(): void;
  /** The page goes, and its surface will serve the next signature. */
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

/** The whole of the kept size, with its line on that of the surface. */
function toSurface(strokes: readonly PointGroup[], { width, height }: Surface): PointGroup[] {
  const zoom = Math.min(width / signatureSize.width, height / signatureSize.height);
  const right = (width - signatureSize.width * zoom) / 2;
  return moved(strokes, zoom, right, (height - signatureSize.height * zoom) * lineAt);
}

/** Between the strokes and the edge of the kept size. */
const margin = 4;

/**
 * As large as it was drawn beside the shorter side of the surface, and smaller only where it would not fit: small
 * letters on a high or a wide surface would else be lost in the picture.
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
  /** Where it was drawn, or as near as it fits. */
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

/** Shows the strokes, if there are any. `onStroke` is given all strokes after each one that is drawn. */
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
    // The page has gone.
    if (width === 0 || height === 0) return;
    if (isDrawing) {
      // The phone was turned under the pen: the stroke ends there, and what follows would be drawn elsewhere.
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
