/** Reduces photos to a size that the server accepts, and converts data URLs to files. */
import { label } from '../core/labels.ts';
import { log } from '../core/log.ts';
import { toastMsg } from '../core/toastMsg.ts';

export interface Size {
  readonly width: number;
  readonly height: number;
}

/** Returns the largest size with the same proportions that fits into the maximum. Never enlarges a picture. */
export function fitResolution({ width, height }: Size, maximum: Size): Size {
  const scale = Math.min(1, maximum.width / width, maximum.height / height);
  const pixels = (length: number) => Math.max(1, Math.floor(length * scale + 1e-6));
  return { width: pixels(width), height: pixels(height) };
}

/** Loads a picture, and turns a photo upright. Rejects if the file is not a picture. */
export async function decode(url: string): Promise<HTMLImageElement> {
  const picture = new Image();
  picture.src = url;
  await picture.decode();
  return picture;
}

const jpegPrefix = 'data:image/jpeg;base64,';

export const jpegUrl = (base64: string): string => jpegPrefix + base64;

/** Returns the middle of a picture as a small square. Pages show this square, because large pictures need memory. */
export async function thumbnail(url: string, length: number): Promise<string> {
  const picture = await decode(url);
  const side = Math.min(picture.naturalWidth, picture.naturalHeight);
  const canvas = document.createElement('canvas');
  Object.assign(canvas, { width: length, height: length });
  const left = (picture.naturalWidth - side) / 2;
  const top = (picture.naturalHeight - side) / 2;
  canvas.getContext('2d')?.drawImage(picture, left, top, side, side, 0, 0, length, length);
  return canvas.toDataURL('image/jpeg', 0.8);
}

function encode(canvas: HTMLCanvasElement, quality: number): Promise<Blob> {
  return new Promise((resolve, reject) =>
    canvas.toBlob(
      (blob) => (blob ? resolve(blob) : reject(new Error('The picture cannot be encoded'))),
      'image/jpeg',
      quality,
    ),
  );
}

function readBase64(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result).split(',')[1] ?? '');
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(blob);
  });
}

const base64Length = (blob: Blob) => Math.ceil(blob.size / 3) * 4;

/**
 * Returns the picture as a JPEG in base64, without the prefix of a data URL. Reduces the quality until the text has at
 * most `sizeLimit` characters, or until the lowest quality is reached. If the browser cannot read the picture, shows a
 * message and returns undefined.
 */
export async function compressUntilSizeAndResolutionLimit(
  url: string,
  sizeLimit: number,
  maximumResolution: Size,
  startingQuality: number,
): Promise<string | undefined> {
  const picture = await decode(url).catch(log);
  if (!picture) {
    toastMsg.showMsg(label('msg.img.validation'));
    return undefined;
  }
  const { width, height } = fitResolution(
    { width: picture.naturalWidth, height: picture.naturalHeight },
    maximumResolution,
  );
  const canvas = document.createElement('canvas');
  Object.assign(canvas, { width, height });
  const context = canvas.getContext('2d');
  if (context) {
    // A JPEG cannot be transparent. Without this background, transparent parts would become black.
    context.fillStyle = '#fff';
    context.fillRect(0, 0, width, height);
    context.drawImage(picture, 0, 0, width, height);
  }
  let quality = startingQuality;
  let jpeg = await encode(canvas, quality);
  while (base64Length(jpeg) > sizeLimit && quality > 0.1) {
    quality = Math.max(0.1, Math.round(quality * 100 - 10) / 100);
    jpeg = await encode(canvas, quality);
  }
  return readBase64(jpeg);
}

const percentEscape = /%([\da-f]{2})/gi;

export function dataURItoBlob(dataUrl: string): Blob {
  const comma = dataUrl.indexOf(',');
  const header = dataUrl.slice(0, comma);
  const body = dataUrl.slice(comma + 1);
  const binary = header.includes('base64')
    ? atob(body)
    : body.replace(percentEscape, (_, code) => String.fromCharCode(Number.parseInt(code, 16)));
  return new Blob([Uint8Array.from(binary, (character) => character.charCodeAt(0))], {
    type: /:([^;]*)/.exec(header)?.[1] ?? '',
  });
}
