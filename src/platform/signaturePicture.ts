/** Converts the recorded strokes of a signature to a picture for the server. */
import { signatureSize } from './signaturePad.ts';

const prefix = 'data:image/png;base64,';

/** Returns a PNG in base64, without the prefix of a data URL. `strokes` is the JSON text from the signature pad. */
export async function signaturePicture(strokes: string): Promise<string> {
  const { default: SignaturePad } = await import('signature_pad');
  const pad = new SignaturePad(Object.assign(document.createElement('canvas'), signatureSize));
  pad.fromData(JSON.parse(strokes));
  const picture = pad.toDataURL().slice(prefix.length);
  pad.off();
  return picture;
}
