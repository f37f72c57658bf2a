/** The pictures of the photos in `casePhotoList`. */
import type { Id } from '../../core/id.ts';
import { type Steps, tableChanges } from '../steps.ts';

export const casePhotoData = tableChanges({
  /** Takes a JPEG in base64. */
  save: (userId: Id, photoId: Id, photoData: string): Steps => [
    {
      sql: 'INSERT OR REPLACE INTO casePhotoData (userId, photoID, photoData) VALUES (?, ?, ?)',
      values: [userId, photoId, photoData],
    },
  ],
});
