/** Lets the user take a photo, or choose a picture that is on the device. */
import { device } from './device.ts';

/** False on a desktop, whose browser only allows the user to choose a file. */
export const hasCamera = device.platform !== 'PC';

/**
 * Resolves with the picture, or with undefined if the user cancels. Call this in the handler of a tap, without an
 * `await` before it, because browsers open the camera and the picture library only during a tap.
 */
export function pickPicture(source: 'camera' | 'library'): Promise<File | undefined> {
  const field = document.createElement('input');
  field.type = 'file';
  if (hasCamera) field.accept = 'image/*';
  if (source === 'camera') field.setAttribute('capture', 'environment');
  // Add the field to the page. Otherwise a phone that needs memory for the camera may delete the field and its photo.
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
