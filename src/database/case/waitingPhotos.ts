/** Photos that were taken on the device and that the server's list does not name yet. See `bl/case/waitingPhotos.ts`. */
import type { Id } from '../../core/id.ts';
import { executeNonQuery, executeReader } from '../commands.ts';
import { type Steps, tableChanges } from '../steps.ts';

export interface WaitingPhotoRow {
  readonly id: number;
  readonly caseId: number;
  readonly thumbnail: string;
  /** In bytes. */
  readonly size: number;
  /** A list of ids; nothing as long as it was never sent. */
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

  /** Takes a JPEG in base64, and gives the row's id. */
  async add(userId: Id, photo: Omit<WaitingPhotoRow, 'id' | keyof State>, picture: string): Promise<number> {
    const { caseId, thumbnail, size } = photo;
    const sql = 'INSERT INTO waitingPhotos (userId, caseId, picture, thumbnail, size) VALUES (?, ?, ?, ?, ?)';
    return (await executeNonQuery('customer', sql, [userId, caseId, picture, thumbnail, size])).insertId;
  },

  /** Without the pictures, which are large. */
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
