/**
 * Reads all barcodes of a sticker sheet from one picture. ZBar and ZXing only find barcodes that are parallel to the
 * edges of the picture, so the sheet is first drawn straight. Both programs then read the whole picture at two sizes.
 * Uncertain barcodes are read again in small parts, called tiles.
 */
import { Findings, type FoundCode } from './findings.ts';
import { leanOf } from './lean.ts';
import { type Point, toBrightness } from './places.ts';
import { openPrograms, type ReadWithBoth } from './programs.ts';
import { createSurface } from './surface.ts';
import { toFound } from './zxing.ts';

/** The scales at which tiles are read. The user can change them. */
export interface TileScales {
  readonly from: number;
  readonly to: number;
  readonly step: number;
}

/** The longer side of the scaled picture in pixels. All positions refer to this size. */
const longSide = 2200;
/** The scale for the second reading, which finds small barcodes. */
const finer = 3000 / longSide;
const tile = { width: 700, height: 400 };
/** Milliseconds after which the barcodes found so far are returned. */
const timeOut = 10_000;

interface View {
  readonly pixels: ImageData;
  /** Converts a position in `pixels` to the position in the whole picture. */
  readonly place: (point: Point) => Point;
}

/** Draws parts of the picture, all on one canvas, because a phone has too little memory for several canvases. */
function createDrawing(picture: ImageBitmap) {
  const surface = createSurface();
  const scale = longSide / Math.max(picture.width, picture.height);
  const [width, height] = [picture.width * scale, picture.height * scale];

  /** Returns the size of the picture after a rotation by `lean` degrees. */
  function straightSize(lean: number) {
    const [cos, sin] = [Math.cos, Math.sin].map((of) => Math.abs(of((lean * Math.PI) / 180))) as [
      number,
      number,
    ];
    return { width: Math.ceil(width * cos + height * sin), height: Math.ceil(width * sin + height * cos) };
  }

  function draw(lean: number, zoom: number, part = { x: 0, y: 0, ...straightSize(lean) }): View {
    const whole = straightSize(lean);
    const size = { width: Math.ceil(part.width * zoom), height: Math.ceil(part.height * zoom) };
    // Setting the size also clears the canvas.
    Object.assign(surface.canvas, size);
    surface.scale(zoom, zoom);
    surface.translate(whole.width / 2 - part.x, whole.height / 2 - part.y);
    surface.rotate((-lean * Math.PI) / 180);
    surface.drawImage(picture, -width / 2, -height / 2, width, height);
    return {
      pixels: surface.getImageData(0, 0, size.width, size.height),
      place: ({ x, y }) => ({ x: part.x + x / zoom, y: part.y + y / zoom }),
    };
  }
  return { draw, straightSize };
}

/** Reads the view with ZBar and ZXing, and adds the results to the findings. */
async function read(
  { pixels, place }: View,
  size: 'whole' | 'finer',
  findings: Findings,
  readWithBoth: ReadWithBoth,
): Promise<void> {
  const [lineReadings, codes] = await readWithBoth(pixels);
  for (const result of codes) {
    const found = toFound(result, place);
    if (found.kind !== 'line') {
      findings.addMatrix(found);
      continue;
    }
    const { text, isGS1, corners } = found;
    const lines = [
      { from: corners.topLeft, to: corners.topRight },
      { from: corners.bottomLeft, to: corners.bottomRight },
    ];
    findings.addReading(`zxing ${size}`, { text, lines, isGS1 });
  }
  for (const { text, lines } of lineReadings) {
    const placed = lines.map(({ from, to }) => ({ from: place(from), to: place(to) }));
    findings.addReading(`zbar ${size}`, { text, lines: placed });
  }
}

/** Neighbouring tiles overlap by half, so that each barcode is complete in one of them. */
function* tiles({ width, height }: { width: number; height: number }, { from, to, step }: TileScales) {
  for (let index = 0; ; index++) {
    const scale = Math.round((from + index * step) * 10) / 10;
    if (scale > to) return;
    const size = { width: tile.width / scale, height: tile.height / scale };
    for (let y = 0; y < height; y += size.height / 2) {
      for (let x = 0; x < width; x += size.width / 2) yield { scale, part: { x, y, ...size } };
    }
  }
}

export async function readSheet(file: Blob, scales: TileScales): Promise<FoundCode[]> {
  const end = performance.now() + timeOut;
  const isOver = () => performance.now() > end;
  const readWithBoth = openPrograms();
  // The empty picture loads ZBar and ZXing while the browser decodes the real picture.
  const [picture] = await Promise.all([createImageBitmap(file), readWithBoth(new ImageData(50, 50))]);
  const { draw, straightSize } = createDrawing(picture);
  const lean = leanOf(toBrightness(draw(0, 1).pixels));
  const findings = new Findings();
  const look = (view: View, size: 'whole' | 'finer') => read(view, size, findings, readWithBoth);
  const whole = draw(lean, 1);
  const brightness = toBrightness(whole.pixels);
  const reading = look(whole, 'whole');
  // Draw the finer view while the programs are still reading the whole view.
  const next = draw(lean, finer);
  await reading;
  if (!isOver()) await look(next, 'finer');

  const doubtful = findings.doubtfulLines();
  for (const { scale, part } of tiles(straightSize(lean), scales)) {
    if (isOver()) break;
    const isIn = ({ x, y }: Point) =>
      x > part.x && x < part.x + part.width && y > part.y && y < part.y + part.height;
    const isWorthIt = !doubtful || doubtful.some(({ from, to }) => isIn(from) && isIn(to));
    if (isWorthIt) await look(draw(lean, scale, part), 'whole');
  }
  return findings.codes(brightness);
}
