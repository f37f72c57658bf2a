/** The photos of the case whose photo page was opened last. They are taken, sent and shown on line only. */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { replaceRows, type Steps, tableChanges } from '../steps.ts';

export interface CasePhoto {
  readonly photoID: number;
  readonly category: number;
  readonly comments: string | null;
  readonly data: string;
  /** 0 for a photo without a picture. */
  readonly imageSize: number;
  readonly parts: string | null;
  readonly side: string | null;
  readonly view: string | null;
}

export interface PhotoWithPicture extends Omit<CasePhoto, 'category'> {
  readonly userId: number;
  readonly caseId: number;
  /** A JPEG in base64. */
  readonly photoData: string;
}

const removeFromList = (userId: Id, photoId: Id): Steps => [
  { sql: 'DELETE FROM casePhotoList WHERE userId = ? AND photoID = ?', values: [userId, photoId] },
];

const changes = tableChanges({
  saveMultiple: (userId: Id, caseId: Id, photos: readonly CasePhoto[] | null | undefined): Steps => [
    replaceRows(
      'casePhotoList',
      { userId, caseId },
      ['category', 'comments', 'data', 'imageSize', 'parts', 'photoID', 'side', 'view'],
      photos,
    ),
  ],

  deleteByImgId: removeFromList,
  deleteImgRefByImgId: removeFromList,

  /** Removes the picture itself. */
  deleteDataByImgId: (userId: Id, photoId: Id): Steps => [
    { sql: 'DELETE FROM casePhotoData WHERE userId = ? AND photoID = ?', values: [userId, photoId] },
  ],
});

export const casePhotoList = {
  ...changes,

  categories: { PRE_OP: 0, POST_OP: 2 },

  selectIdAndImageSize(userId: Id): Promise<Pick<CasePhoto, 'photoID' | 'imageSize'>[]> {
    const sql = 'SELECT photoID, imageSize FROM casePhotoList WHERE userId = ?';
    return executeReader('customer', sql, [userId]);
  },

  /** The photos whose picture is on the device. */
  selectDataAllCat(userId: Id, caseId: Id): Promise<PhotoWithPicture[]> {
    const sql = `
      SELECT
        photo.userId, caseId, comments, data, imageSize, parts, photo.photoID, side, view, photoData
      FROM casePhotoList photo
        JOIN casePhotoData picture ON picture.userId = photo.userId AND picture.photoID = photo.photoID
      WHERE photo.userId = ? AND caseId = ?`;
    return executeReader('customer', sql, [userId, caseId]);
  },
};
