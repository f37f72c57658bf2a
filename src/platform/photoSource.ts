/** Lets the user take a photo, or choose a picture that is on the device. */
import { device } from './device.ts';

/** True if the user can take a photo in the app. A desktop browser only allows the user to choose a file. */
export const hasCamera = device.platform !== 'PC';

/**
 * Resolves with the picture, or with undefined if the user cancels. Call this directly in the handler of a tap, without
 * an `await` before it. Browsers open the camera and the picture library only during a tap.
 */
export function pickPicture(source: 'camera' | 'library'): Promise<File | undefined> {
  const field = document.createElement('input');
  field.type = 'file';
  // A phone offers only pictures. On a desktop the user can choose any file.
  if (hasCamera) field.accept = 'image/*';
  if (source === 'camera') field.setAttribute('capture', 'environment');
  // The field must be on the page. Otherwise a phone that needs memory for its camera deletes the field with the photo.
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
