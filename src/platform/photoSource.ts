/** Lets the user take a photo, or choose a picture that is on the device. */
import { device } from './device.ts';

/** A desktop browser cannot take a photo for a page. */
export const hasCamera = device.platform !== 'PC';

/**
 * Returns undefined if the user cancels. Call this directly in the handler of a tap, without an `await` before it:
 * browsers open the camera and the library only during a tap.
 */
export function pickPicture(source: 'camera' | 'library'): Promise<File | undefined> {
  const field = document.createElement('input');
  field.type = 'file';
  // On a desktop the user may choose any file.
  if (hasCamera) field.accept = 'image/*';
  if (source === 'camera') field.setAttribute('capture', 'environment');
  // A phone that needs memory for its camera discards a field that is not on the page, and the photo with it.
  field.hidden = true;
  document.body.append(field);
  return new Promise((resolve) => {
    const finish = (picture?: File) => {
      field.remove();
      resolve(picture);
    };
    field.addEventListener('change', () => finish(field.files?.[0]));
    field.addEventListener('cancel', () => finish());
    field.click();
  });
}
