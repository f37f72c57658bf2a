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

const changes = tableChanges({
  /** In the place of all photos on the device, whoever's they are. The server has every one of them. */
  replaceAll: (userId: Id, caseId: Id, photos: readonly CasePhoto[]): Steps => [
    { sql: 'DELETE FROM casePhotoData' },
    { sql: 'DELETE FROM casePhotoList' },
    replaceRows(
      'casePhotoList',
      { userId, caseId },
      ['category', 'comments', 'data', 'imageSize', 'parts', 'photoID', 'side', 'view'],
      photos,
    ),
  ],

  deleteByImgId: (userId: Id, photoId: Id): Steps => [
    { sql: 'DELETE FROM casePhotoList WHERE userId = ? AND photoID = ?', values: [userId, photoId] },
  ],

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

  /** The ids of the photos whose picture is on the device. A picture itself is too large to be read with others. */
  async selectDataAllCat(userId: Id, caseId: Id): Promise<number[]> {
    const sql = `
      SELECT photoID FROM casePhotoList JOIN casePhotoData USING (userId, photoID)
      WHERE userId = ? AND caseId = ? ORDER BY photoID`;
    const rows = await executeReader<{ photoID: number }>('customer', sql, [userId, caseId]);
    return rows.map(({ photoID }) => photoID);
  },
};
