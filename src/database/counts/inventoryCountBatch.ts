/**
 * The table of batches. A batch contains the units that a user has counted in a warehouse, and the notes of the count.
 * If a warehouse has no batch with a `batchId` above 0, the next commit opens a new batch on the server.
 */
import type { Id } from '../../core/id.ts';
import { executeReader, type SqlValue } from '../commands.ts';
import { type Steps, tableChanges } from '../steps.ts';
import { unsent } from '../unsentCases.ts';

export interface CountBatch {
  readonly id: number;
  /** The id of the batch on the server. */
  readonly batchId: number | null;
  readonly notes: string | null;
  /** The signatures are stored as the strokes that were drawn on the signature page. */
  readonly accountSignature: string | null;
  readonly accountSignatureName: string | null;
  readonly salesRepSignature: string | null;
  readonly salesRepSignatureName: string | null;
  /** The id that the device has given to the batch. */
  readonly handheldBatchId: string | null;
}

/** Sets one column of the batch. Creates the row if it is missing. */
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

  /** Deletes the batch from the device if the server has all its units. Otherwise the batch and its notes stay. */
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

  /** Deletes the batches and notes of warehouses that have no counted units any more. */
  removeWithoutUnits: (userId: Id): Steps => [
    {
      sql: `
        DELETE FROM inventoryCountBatch
        WHERE userId = ? AND (userId, warehouseId) NOT IN (
          SELECT userId, warehouseID FROM inventoryCountWarehouse)`,
      values: [userId],
    },
  ],

  /** Replaces the batch by a new batch with the same notes, for the units that are still unsent. */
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
