/**
 * The server's photos of the case whose photo page was opened last. This page needs a network, so the photos of other
 * cases are not kept.
 */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { replaceRows, type Steps, tableChanges } from '../steps.ts';

export interface CasePhoto {
  readonly photoID: number;
  readonly category: number;
  readonly comments: string | null;
  readonly data: string;
  /** The size of the image file in bytes, or 0 if the server has no image file for the photo. */
  readonly imageSize: number;
  readonly parts: string | null;
  readonly side: string | null;
  readonly view: string | null;
}

const changes = tableChanges({
  /**
   * Replaces the stored list of photos, even if it belongs to another case or user. The image files of listed photos
   * are kept, because they never change.
   */
  replaceAll: (userId: Id, caseId: Id, photos: readonly CasePhoto[]): Steps => [
    { sql: 'DELETE FROM casePhotoList' },
    replaceRows(
      'casePhotoList',
      { userId, caseId },
      ['category', 'comments', 'data', 'imageSize', 'parts', 'photoID', 'side', 'view'],
      photos,
    ),
    {
      sql: `
        DELETE FROM casePhotoData
        WHERE (userId, photoID) NOT IN (SELECT userId, photoID FROM casePhotoList)`,
    },
  ],

  deleteByImgId: (userId: Id, photoId: Id): Steps => [
    { sql: 'DELETE FROM casePhotoList WHERE userId = ? AND photoID = ?', values: [userId, photoId] },
  ],

  deleteDataByImgId: (userId: Id, photoId: Id): Steps => [
    { sql: 'DELETE FROM casePhotoData WHERE userId = ? AND photoID = ?', values: [userId, photoId] },
  ],
});

export const casePhotoList = {
  ...changes,

  categories: { PRE_OP: 0, POST_OP: 2 },

  async selectImageSize(userId: Id, photoId: Id): Promise<number> {
    const sql = 'SELECT imageSize FROM casePhotoList WHERE userId = ? AND photoID = ?';
    const [photo] = await executeReader<CasePhoto>('customer', sql, [userId, photoId]);
    if (!photo) throw new Error(`No photo ${photoId} is listed.`);
    return photo.imageSize;
  },

  /** Returns the ids of the photos for which the server has an image file. */
  async selectDataAllCat(userId: Id, caseId: Id): Promise<number[]> {
    const sql = `
      SELECT photoID FROM casePhotoList WHERE userId = ? AND caseId = ? AND imageSize > 0 ORDER BY photoID`;
    const rows = await executeReader<{ photoID: number }>('customer', sql, [userId, caseId]);
    return rows.map(({ photoID }) => photoID);
  },
};
