/** Draws a signature off the screen, from its strokes as the pad on the signature page has recorded them. */
import { signatureSize } from './signaturePad.ts';

const prefix = 'data:image/png;base64,';

/** `strokes` is the pad's data as JSON text. Gives the PNG in base64, without the prefix of a data URL. */
export async function signaturePicture(strokes: string): Promise<string> {
  const { default: SignaturePad } = await import('signature_pad');
  const pad = new SignaturePad(Object.assign(document.createElement('canvas'), signatureSize));
  pad.fromData(JSON.parse(strokes));
  const picture = pad.toDataURL().slice(prefix.length);
  pad.off();
  return picture;
}
