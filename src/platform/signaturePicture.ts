/** Draws a signature as a picture, without showing it, from the strokes that were recorded on the signature page. */
import { signatureSize } from './signaturePad.ts';

const prefix = 'data:image/png;base64,';

/** Returns a PNG in base64, without the prefix of a data URL. `strokes` is the signature pad's data as JSON text. */
export async function signaturePicture(strokes: string): Promise<string> {
  const { default: SignaturePad } = await import('signature_pad');
  const pad = new SignaturePad(Object.assign(document.createElement('canvas'), signatureSize));
  pad.fromData(JSON.parse(strokes));
  const picture = pad.toDataURL().slice(prefix.length);
  pad.off();
  return picture;
}
