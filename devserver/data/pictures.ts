/** The pictures of the sample company: photos of cases, and one signature that is used for everybody. */
import { readFileSync } from 'node:fs';

function read(name: string): Buffer {
  return readFileSync(new URL(`./../pictures/${name}`, import.meta.url));
}

export const signaturePicture = read('signature.png');

export const photos = [
  { picture: read('knee.jpg'), comments: 'After surgery, front view', category: 2 },
  { picture: read('labels.jpg'), comments: 'Implant labels', category: 0 },
  { picture: read('hip.jpg'), comments: 'After surgery, side view', category: 2 },
];
