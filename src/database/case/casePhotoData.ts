/** The image files of the photos that are listed in `casePhotoList`. */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { type Steps, tableChanges } from '../steps.ts';

const changes = tableChanges({
  /** `photoData` is a JPEG in base64. */
  save: (userId: Id, photoId: Id, photoData: string): Steps => [
    {
      sql: 'INSERT OR REPLACE INTO casePhotoData (userId, photoID, photoData) VALUES (?, ?, ?)',
      values: [userId, photoId, photoData],
    },
  ],
});

export const casePhotoData = {
  ...changes,

  /** Returns the image file as a JPEG in base64. */
  async select(userId: Id, photoId: Id): Promise<string | undefined> {
    const sql = 'SELECT photoData FROM casePhotoData WHERE userId = ? AND photoID = ?';
    const [row] = await executeReader<{ photoData: string }>('customer', sql, [userId, photoId]);
    return row?.photoData;
  },
};
