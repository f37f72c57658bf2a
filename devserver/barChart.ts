/** Draws a bar chart as a PNG picture, the form in which the sales report reaches the app. */
import { crc32, deflateSync } from 'node:zlib';

const width = 640;
const height = 360;
const margin = 20;
/** Palette entries. */
const white = 0;
const blue = 1;
const grey = 2;
/**
 * Three bytes for each entry, in the order of the numbers above.
 */
const palette = Buffer.from([255, 255, 255, 46, 107, 158, 190, 198, 205]);

/**
 * Builds one PNG chunk. The length counts only the data, but the checksum covers the type too, so
 * both are prepared in `frame` and placed around `body`.
 */
function chunk(type: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type, 'latin1'), data]);
  const frame = Buffer.alloc(8);
  frame.writeUInt32BE(data.length, 0);
  frame.writeUInt32BE(crc32(body), 4);
  return Buffer.concat([frame.subarray(0, 4), body, frame.subarray(4)]);
}

function encodePng(rows: readonly Uint8Array[]): Buffer {
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  // Bit depth 8 and colour type 3: each pixel is one byte that selects a palette entry.
  header.set([8, 3, 0, 0, 0], 8);
  // Each row begins with the number of its filter, 0 for none.
  const pixels = Buffer.concat(rows.flatMap((row) => [Buffer.from([0]), row]));
  return Buffer.concat([
    Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]),
    chunk('IHDR', header),
    chunk('PLTE', palette),
    chunk('IDAT', deflateSync(pixels)),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}

export function drawBarChart(values: readonly number[]): Buffer {
  // The 1 keeps the divisor above zero when the list is empty or contains only zeros.
  const highest = Math.max(...values, 1);
  const rows = Array.from({ length: height }, () => new Uint8Array(width).fill(white));
  const step = (width - 2 * margin) / values.length;
  values.forEach((value, index) => {
    const left = Math.round(margin + index * step);
    // For the values 50 and 100, the first bar begins at row 360 - 20 - 0.5 * 320 = 180.
    const top = Math.round(height - margin - (value / highest) * (height - 2 * margin));
    for (const row of rows.slice(top, height - margin)) row.fill(blue, left, Math.round(left + step * 0.7));
  });
  // The base line lies directly below the bars, whose rows end before this one.
  rows[height - margin]?.fill(grey, margin, width - margin);
  return encodePng(rows);
}
