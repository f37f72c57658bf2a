/** A position in a picture, in pixels from the upper left corner. */
export interface Point {
  readonly x: number;
  readonly y: number;
}

/** A line across the bars of a barcode. The text begins at `from`. */
export interface Line {
  readonly from: Point;
  readonly to: Point;
}

/** If the barcode is upside down, `topLeft` is its lower right corner in the picture. */
export interface Corners {
  readonly topLeft: Point;
  readonly topRight: Point;
  readonly bottomRight: Point;
  readonly bottomLeft: Point;
}

/** A grey picture with one byte for each pixel. */
export interface Brightness {
  readonly width: number;
  readonly height: number;
  readonly values: Uint8Array<ArrayBuffer>;
}

export const lengthOf = ({ from, to }: Line): number => Math.hypot(to.x - from.x, to.y - from.y);

export const middleOf = (from: Point, to: Point): Point => ({
  x: (from.x + to.x) / 2,
  y: (from.y + to.y) / 2,
});

/** True if the point is in the barcode, or above or below it by less than a quarter of the barcode's height. */
export function isInside({ x, y }: Point, { topLeft, topRight, bottomLeft }: Corners): boolean {
  const along = { x: topRight.x - topLeft.x, y: topRight.y - topLeft.y };
  const down = { x: bottomLeft.x - topLeft.x, y: bottomLeft.y - topLeft.y };
  const [right, below] = [x - topLeft.x, y - topLeft.y];
  const area = along.x * down.y - along.y * down.x;
  const across = (right * down.y - below * down.x) / area;
  const depth = (along.x * below - along.y * right) / area;
  return across > 0 && across < 1 && depth > -0.25 && depth < 1.25;
}

/** Returns the distance between two barcodes that are parallel to the edges of the picture. */
export function gapBetween(one: Corners, other: Corners): number {
  const gapAlong = (axis: 'x' | 'y') => {
    const [first, second] = [one, other].map((corners) => Object.values(corners).map((point) => point[axis]));
    const [a, b] = [first ?? [], second ?? []];
    return Math.max(0, Math.min(...a) - Math.max(...b), Math.min(...b) - Math.max(...a));
  };
  return Math.hypot(gapAlong('x'), gapAlong('y'));
}

export function toBrightness({ width, height, data }: ImageData): Brightness {
  const values = new Uint8Array(width * height);
  // The green values are the most exact, because a camera has twice as many sensors for green as for red.
  for (let index = 0; index < values.length; index++) values[index] = data[index * 4 + 1] as number;
  return { width, height, values };
}
