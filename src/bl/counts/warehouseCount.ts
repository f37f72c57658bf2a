/**
 * Counts the stock of a warehouse. The server collects the units of a count in a batch. If the server already has all
 * units of the batch, the next counted unit begins a new batch. If the server has closed the batch, the user chooses
 * whether the unsent units are added to this batch or sent in a new batch.
 */
import type { Id } from '../../core/id.ts';
import { replaceBrokenJSON } from '../../core/inputFilters.ts';
import type { NumberedError } from '../../core/NumberedError.ts';
import { executeTransaction } from '../../database/commands.ts';
import type { CountedItem, CountedUnit, CountTotals } from '../../database/counts/countTable.ts';
import { inventoryCountBatch } from '../../database/counts/inventoryCountBatch.ts';
import {
  type ScannedUnit,
  inventoryCountWarehouse as table,
  type WarehouseUnit,
} from '../../database/counts/inventoryCountWarehouse.ts';
import { warehouses } from '../../database/lists/warehouses.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { notCommitted } from '../../synchronization/counts/countUpload.ts';
import {
  requestBatchStatus,
  uploadWarehouseCount,
} from '../../synchronization/counts/warehouseCountUpload.ts';
import { isOnline } from '../connectivity.ts';
import { type CountedPlace, commit, isCommitting } from './commits.ts';
import { withUnsentPlaces } from './countedPlaces.ts';

const userId = () => currentSession.select().userId;

export const getWarehouses = () =>
  withUnsentPlaces(warehouses.selectForAudit(userId()), table.selectUnsentPlaces(userId()));

/** If this unit begins a new batch, deletes the old batch and its units from the device. */
export function saveNewEntry(warehouseID: number, unit: ScannedUnit): Promise<void> {
  const { userId, sessionId } = currentSession.select();
  return executeTransaction('customer', [
    ...inventoryCountBatch.steps.removeCompleted(userId, warehouseID),
    ...table.steps.removeCommittedItems(userId, warehouseID),
    ...table.steps.save(userId, warehouseID, unit, sessionId),
  ]);
}

/** Keeps the notes and the unsent units, and deletes the sent units from the device. */
function beginNewBatch(userId: Id, warehouseID: number): Promise<void> {
  return executeTransaction('customer', [
    ...inventoryCountBatch.steps.removeCompleted(userId, warehouseID),
    ...inventoryCountBatch.steps.renew(userId, warehouseID),
    ...table.steps.removeCommittedItems(userId, warehouseID),
  ]);
}

export const getEntries = (warehouseID: number, pageSize: number, offset: number): Promise<WarehouseUnit[]> =>
  table.selectGroup(userId(), warehouseID, pageSize, offset);

export const getWarehouseItems = (warehouseID: number): Promise<CountTotals> =>
  table.selectCount(userId(), warehouseID);

export const getQuantity = (warehouseID: number, item: CountedItem): Promise<number> =>
  table.selectQuantity(userId(), warehouseID, item);

/** Returns undefined if no commit has opened a batch on the server yet. */
export async function getBatchId(warehouseID: number): Promise<number | undefined> {
  return (await inventoryCountBatch.select(userId(), warehouseID))?.batchId || undefined;
}

export const getUnit = (id: number): Promise<CountedUnit | undefined> => table.selectById(userId(), id);

export function removeById(id: number): Promise<void> {
  return executeTransaction('customer', [
    ...table.steps.removeById(userId(), id),
    ...inventoryCountBatch.steps.removeWithoutUnits(userId()),
  ]);
}

export function removeByWarehouse(warehouseID: number): Promise<void> {
  return executeTransaction('customer', [
    ...table.steps.removeByWarehouse(userId(), warehouseID),
    ...inventoryCountBatch.steps.remove(userId(), warehouseID),
  ]);
}

/** The notes are sent together with units. So they are locked if there are no unsent units, and during a commit. */
export async function readNotes(warehouse: CountedPlace): Promise<{ notes: string; isLocked: boolean }> {
  const [batch, { unsent }] = await Promise.all([
    inventoryCountBatch.select(userId(), warehouse.id),
    getWarehouseItems(warehouse.id),
  ]);
  return { notes: batch?.notes ?? '', isLocked: unsent === 0 || isCommitting(warehouse) };
}

export const saveNotes = (warehouseID: number, notes: string): Promise<void> =>
  inventoryCountBatch.saveNotes(userId(), warehouseID, replaceBrokenJSON(notes));

/** "new" sends the unsent units in a new batch, "append" adds them to the closed batch. */
export type ClosedBatchChoice = 'new' | 'append' | 'cancel';

const closed = 3;

/**
 * Returns the message for the user, or undefined if the user has cancelled the commit.
 *
 * If the server has closed the batch, `ask` asks the user where to send the units. `ask` returns undefined if the user
 * is signed out before answering.
 */
export async function syncToServer(
  warehouse: CountedPlace,
  ask: (createdDate: string) => Promise<ClosedBatchChoice | undefined>,
  onAccepted: () => unknown,
): Promise<NumberedError | undefined> {
  if (!isOnline()) {
    await table.markAsFailed(userId(), warehouse.id);
    return notCommitted(2038);
  }
  return commit(warehouse, async (session) => {
    const batch = await inventoryCountBatch.select(session.userId, warehouse.id);
    const reply = batch?.batchId ? await requestBatchStatus(session, batch.batchId) : null;
    if (Number(reply?.status) === closed) {
      // Another user may have signed in during the request.
      currentSession.require(session.sessionId);
      const choice = await ask(reply?.createdDate ?? '');
      if (!choice) return notCommitted(2038);
      if (choice === 'cancel') return undefined;
      if (choice === 'new') await beginNewBatch(session.userId, warehouse.id);
    }
    return uploadWarehouseCount(session, warehouse.id, onAccepted);
  });
}
