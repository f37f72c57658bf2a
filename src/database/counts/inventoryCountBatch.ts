/**
 * The batch into which a user's count of a warehouse goes, with the notes of the count. Without a row, or without a
 * `batchId` above 0 in it, the next commit opens a batch on the server.
 */
import type { Id } from '../../core/id.ts';
import { executeReader, type SqlValue } from '../commands.ts';
import { type Steps, tableChanges } from '../steps.ts';
import { unsent } from '../unsentCases.ts';

export interface CountBatch {
  readonly id: number;
  /** The server's. */
  readonly batchId: number | null;
  readonly notes: string | null;
  /** Signatures are strokes, as the pad has recorded them. */
  readonly accountSignature: string | null;
  readonly accountSignatureName: string | null;
  readonly salesRepSignature: string | null;
  readonly salesRepSignatureName: string | null;
  /** The device's own name for the batch. */
  readonly handheldBatchId: string | null;
}

/** Makes the row where there is none, and leaves all else in it as it is. */
const saving =
  (column: 'batchId' | 'notes' | 'handheldBatchId') =>
  (userId: Id, warehouseId: Id, value: SqlValue): Steps => [
    {
      sql: `
        INSERT INTO inventoryCountBatch (userId, warehouseId, ${column}) VALUES (?, ?, ?)
        ON CONFLICT (userId, warehouseId) DO UPDATE SET ${column} = excluded.${column}`,
      values: [userId, warehouseId, value],
    },
  ];

const changes = tableChanges({
  saveBatchId: saving('batchId'),
  saveNotes: saving('notes'),
  saveHandheldBatchId: saving('handheldBatchId'),

  remove: (userId: Id, warehouseId: Id): Steps => [
    {
      sql: 'DELETE FROM inventoryCountBatch WHERE userId = ? AND warehouseId = ?',
      values: [userId, warehouseId],
    },
  ],

  /**
   * Only a batch that the server has whole, also when its units were deleted here one by one. While a unit is still to
   * be sent, the batch and its notes stay.
   */
  removeCompleted: (userId: Id, warehouseId: Id): Steps => [
    {
      sql: `
        DELETE FROM inventoryCountBatch
        WHERE userId = ?1 AND warehouseId = ?2 AND batchId > 0 AND NOT EXISTS (
          SELECT 1 FROM inventoryCountWarehouse
          WHERE userId = ?1 AND warehouseID = ?2 AND ${unsent.inventoryCountWarehouse})`,
      values: [userId, warehouseId],
    },
  ],

  /** The notes of a place are those of its units, and go with the last one. */
  removeWithoutUnits: (userId: Id): Steps => [
    {
      sql: `
        DELETE FROM inventoryCountBatch
        WHERE userId = ? AND (userId, warehouseId) NOT IN (
          SELECT userId, warehouseID FROM inventoryCountWarehouse)`,
      values: [userId],
    },
  ],

  /** What is still to be sent goes into a batch of its own, with the notes. */
  renew: (userId: Id, warehouseId: Id): Steps => [
    {
      sql: `
        REPLACE INTO inventoryCountBatch (userId, warehouseId, notes)
        SELECT userId, warehouseId, notes FROM inventoryCountBatch WHERE userId = ? AND warehouseId = ?`,
      values: [userId, warehouseId],
    },
  ],
});

export const inventoryCountBatch = {
  ...changes,

  async select(userId: Id, warehouseId: Id): Promise<CountBatch | null> {
    const sql = 'SELECT * FROM inventoryCountBatch WHERE userId = ? AND warehouseId = ?';
    const [batch] = await executeReader<CountBatch>('customer', sql, [userId, warehouseId]);
    return batch ?? null;
  },
};
