/** Services for the photos of a case. */
import { markAsChanged, type Sample } from '../data/sample.ts';
import type { Photo } from '../data/surgicalCase.ts';
import { requireCase } from './caseUpload.ts';
import { decodePicture } from './packedTexts.ts';
import type { Services } from './service.ts';

/**
 * The request names only the photo, so all cases are searched and the first match is returned.
 * This relies on photo ids being unique across cases, which is why `updatePhoto` takes them from
 * `sample.nextId()` and not from the length of a list.
 */
function findPhoto({ cases }: Sample, photoId: number): Photo {
  for (const { photos } of cases.values()) {
    const photo = photos.find(({ id }) => id === photoId);
    if (photo) return photo;
  }
  throw new Error(`No photo ${photoId}.`);
}

export const photoServices: Services = {
  // `data` holds only a file name, and `imageSize` is the number of bytes before base64 encoding.
  // The picture itself is sent by `getCasePhotoData`.
  getCasePhotoList: (parameters, { sample }) => ({
    photoList: requireCase(sample, parameters).photos.map(({ id, picture, category, comments }) => ({
      photoID: id,
      imageSize: picture.length,
      category,
      data: `${id}.jpg`,
      comments,
      parts: '',
      side: '',
      view: '',
    })),
  }),

  getCasePhotoData: (parameters, { sample }) => ({
    photoData: findPhoto(sample, parameters.number('photoId')).picture.toString('base64'),
  }),

  // Sends the same bytes as `getCasePhotoData`, but as a bare text and with the id in `imgId`.
  getCaseImgLarge: (parameters, { sample }) =>
    findPhoto(sample, parameters.number('imgId')).picture.toString('base64'),

  updatePhoto(parameters, { sample }) {
    const surgicalCase = requireCase(sample, parameters, 'caseID');
    surgicalCase.photos.push({
      id: sample.nextId(),
      comments: '',
      category: parameters.number('categoryID'),
      picture: decodePicture(parameters.text('data')),
    });
    markAsChanged(surgicalCase, sample);
    return { photoCount: surgicalCase.photos.length };
  },

  postDeletePhoto(parameters, { sample }) {
    const surgicalCase = requireCase(sample, parameters, 'caseID');
    // An unknown photo id removes nothing and is no error: the case is still marked as changed,
    // and the answer is the unchanged count.
    surgicalCase.photos = surgicalCase.photos.filter(({ id }) => id !== parameters.number('photoID'));
    markAsChanged(surgicalCase, sample);
    // Return a text, because the app would treat the number 0 as a failed request.
    return String(surgicalCase.photos.length);
  },
};
