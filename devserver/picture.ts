/** Draws PNG pictures with words and rectangles, for the reports and logos that the company sends. */
import { crc32, deflateSync } from 'node:zlib';
import { fonts, renderPixels } from 'js-pixel-fonts';

const palette = {
  white: [255, 255, 255],
  ink: [23, 48, 58],
  blue: [46, 107, 158],
  grey: [190, 198, 205],
} as const;
type Colour = keyof typeof palette;
const colours = Object.keys(palette);

function chunk(type: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type, 'latin1'), data]);
  const frame = Buffer.alloc(8);
  frame.writeUInt32BE(data.length, 0);
  frame.writeUInt32BE(crc32(body), 4);
  return Buffer.concat([frame.subarray(0, 4), body, frame.subarray(4)]);
}

export class Picture {
  private readonly rows: readonly Uint8Array[];

  constructor(
    private readonly width: number,
    private readonly height: number,
  ) {
    this.rows = Array.from({ length: height }, () => new Uint8Array(width));
  }

  fill(colour: Colour, left: number, top: number, width: number, height: number): void {
    for (const row of this.rows.slice(top, top + height))
      row.fill(colours.indexOf(colour), left, left + width);
  }

  /** Writes a text with letters that are seven pixels high. Each of these pixels becomes a square of `scale` pixels. */
  write(text: string, left: number, top: number, scale: number, colour: Colour = 'ink'): void {
    for (const [y, row] of renderPixels(text, fonts.sevenPlus).entries()) {
      for (const [x, isSet] of row.entries()) {
        if (isSet) this.fill(colour, left + x * scale, top + y * scale, scale, scale);
      }
    }
  }

  toPng(): Buffer {
    const header = Buffer.alloc(13);
    header.writeUInt32BE(this.width, 0);
    header.writeUInt32BE(this.height, 4);
    header.set([8, 3, 0, 0, 0], 8);
    // Each row begins with the number of its PNG filter. 0 means none.
    const pixels = Buffer.concat(this.rows.flatMap((row) => [Buffer.from([0]), row]));
    return Buffer.concat([
      Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]),
      chunk('IHDR', header),
      chunk('PLTE', Buffer.from(Object.values(palette).flat())),
      chunk('IDAT', deflateSync(pixels)),
      chunk('IEND', Buffer.alloc(0)),
    ]);
  }
}

/** Draws the name of a customer, in the size in which the app shows the customer's logo. */
export function drawLogo(name: string): Buffer {
  const scale = 4;
  const picture = new Picture(160 * scale, 24 * scale);
  picture.write(name, 22 * scale, 5 * scale, 2 * scale, 'blue');
  return picture.toPng();
}
