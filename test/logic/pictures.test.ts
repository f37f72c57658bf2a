import { expect, test } from 'vitest';
import { dataURItoBlob, fitResolution } from '../../src/platform/pictures.ts';

test.each([
  [
    { width: 8000, height: 6000 },
    { width: 2880, height: 2160 },
  ],
  [
    { width: 6000, height: 2000 },
    { width: 3840, height: 1280 },
  ],
  [
    { width: 1000, height: 800 },
    { width: 1000, height: 800 },
  ],
  [
    { width: 20000, height: 2 },
    { width: 3840, height: 1 },
  ],
])('scales a picture from %j to %j', (size, expected) => {
  expect(fitResolution(size, { width: 3840, height: 2160 })).toEqual(expected);
});

test.each([
  ['data:application/pdf;base64,JVBERv8=', 'application/pdf', [37, 80, 68, 70, 255]],
  ['data:text/plain,a,b%FF%2F', 'text/plain', [97, 44, 98, 255, 47]],
])('converts %s to a blob with the same bytes', async (url, type, bytes) => {
  const blob = dataURItoBlob(url);
  expect(blob.type).toBe(type);
  expect([...new Uint8Array(await blob.arrayBuffer())]).toEqual(bytes);
});
