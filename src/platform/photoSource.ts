/** Lets the user take a photo, or choose a picture that is on the device. */
import { device } from './device.ts';

/** A desktop's browser has no camera that takes a photo for a page. */
export const hasCamera = device.platform !== 'PC';

/**
 * Gives nothing when the user gives up. Browsers open the camera and the library only during a tap, so nothing may be
 * awaited before.
 */
export function pickPicture(source: 'camera' | 'library'): Promise<File | undefined> {
  const field = document.createElement('input');
  field.type = 'file';
  // On a desktop any file can be chosen.
  if (hasCamera) field.accept = 'image/*';
  if (source === 'camera') field.setAttribute('capture', 'environment');
  // A phone that needs memory for its camera forgets a field that is on no page, and the photo with it.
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
