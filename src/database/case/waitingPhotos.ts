/** Photos that were taken on this device, but are not in the server's list yet. See `bl/case/waitingPhotos.ts`. */
import type { Id } from '../../core/id.ts';
import { executeNonQuery, executeReader } from '../commands.ts';
import { type Steps, tableChanges } from '../steps.ts';

export interface WaitingPhotoRow {
  readonly id: number;
  readonly caseId: number;
  readonly thumbnail: string;
  /** The size of the image file in bytes. */
  readonly size: number;
  /** The ids of the server's photos that cannot be this photo, as a JSON list. Null if this photo was never sent. */
  readonly others: string | null;
  readonly isSent: number;
  readonly isDropped: number;
}

type State = Pick<WaitingPhotoRow, 'id' | 'others' | 'isSent' | 'isDropped'>;

export const waitingPhotos = {
  ...tableChanges({
    update: (photo: State): Steps => [
      {
        sql: 'UPDATE waitingPhotos SET others = ?, isSent = ?, isDropped = ? WHERE id = ?',
        data: [photo],
        properties: ['others', 'isSent', 'isDropped', 'id'],
      },
    ],

    remove: (id: number): Steps => [{ sql: 'DELETE FROM waitingPhotos WHERE id = ?', values: [id] }],
  }),

  /** Stores a photo and returns the id of its row. `picture` is a JPEG in base64. */
  async add(userId: Id, photo: Omit<WaitingPhotoRow, 'id' | keyof State>, picture: string): Promise<number> {
    const { caseId, thumbnail, size } = photo;
    const sql = 'INSERT INTO waitingPhotos (userId, caseId, picture, thumbnail, size) VALUES (?, ?, ?, ?, ?)';
    return (await executeNonQuery('customer', sql, [userId, caseId, picture, thumbnail, size])).insertId;
  },

  /** Returns the photos without their image files, because these files are large. */
  select: (userId: Id): Promise<WaitingPhotoRow[]> =>
    executeReader(
      'customer',
      `SELECT id, caseId, thumbnail, size, others, isSent, isDropped FROM waitingPhotos
      WHERE userId = ? ORDER BY id`,
      [userId],
    ),

  async selectPicture(id: number): Promise<string> {
    const sql = 'SELECT picture FROM waitingPhotos WHERE id = ?';
    const [row] = await executeReader<{ picture: string }>('customer', sql, [id]);
    if (!row) throw new Error(`No photo ${id} waits.`);
    return row.picture;
  },
};
