import type { Brightness } from './places.ts';

/** Weaker edges are only noise. */
const weakest = 100_000;

/**
 * Returns by how many degrees a sticker sheet is rotated in the picture, from -45 to 45. This is the most frequent
 * direction of all edges, because most edges belong to barcodes and letters.
 */
export function leanOf({ width, height, values }: Brightness): number {
  const edges = new Float64Array(90);
  const change = (from: number, to: number) => (values[to] as number) - (values[from] as number);
  // Every third row of pixels is enough.
  for (let y = 1; y < height - 1; y += 3) {
    for (let x = 1; x < width - 1; x++) {
      const place = y * width + x;
      const [above, below] = [place - width, place + width];
      // Without the diagonal neighbours, the direction of thin bars would be wrong by several degrees.
      const across =
        10 * change(place - 1, place + 1) + 3 * (change(above - 1, above + 1) + change(below - 1, below + 1));
      const down =
        10 * change(above, below) + 3 * (change(above - 1, below - 1) + change(above + 1, below + 1));
      const strength = across * across + down * down;
      if (strength < weakest) continue;
      const direction = Math.round((Math.atan2(down, across) * 180) / Math.PI + 360) % 90;
      edges[direction] = (edges[direction] as number) + strength;
    }
  }
  const around = (direction: number) =>
    [-2, -1, 0, 1, 2].map((step) => ({ step, strength: edges[(direction + step + 90) % 90] as number }));
  const total = (direction: number) => around(direction).reduce((sum, { strength }) => sum + strength, 0);
  const main = [...edges.keys()].reduce((one, other) => (total(other) > total(one) ? other : one));
  const rest =
    around(main).reduce((sum, { step, strength }) => sum + step * strength, 0) / (total(main) || 1);
  return ((main + rest + 45) % 90) - 45;
}
