/**
 * The count of a warehouse by the signed-in user: its units, and the batch into which they go. Each unit has an id by
 * which the server knows it, so that it can be sent again. A new batch begins only when the server has every unit of
 * the last one.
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

/** Once the server has every unit of a batch, the next one begins another. */
export function saveNewEntry(warehouseID: number, unit: ScannedUnit): Promise<void> {
  const { userId, sessionId } = currentSession.select();
  return executeTransaction('customer', [
    ...inventoryCountBatch.steps.removeCompleted(userId, warehouseID),
    ...table.steps.removeCommittedItems(userId, warehouseID),
    ...table.steps.save(userId, warehouseID, unit, sessionId),
  ]);
}

/** The units that the server has go with their batch; the others, and the notes, go into the next one. */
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

/** The server's; nothing until a commit has opened one. */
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

/** What the notes page shows. They travel with units, so there must be some to send. */
export async function readNotes(warehouse: CountedPlace): Promise<{ notes: string; isLocked: boolean }> {
  const [batch, { unsent }] = await Promise.all([
    inventoryCountBatch.select(userId(), warehouse.id),
    getWarehouseItems(warehouse.id),
  ]);
  return { notes: batch?.notes ?? '', isLocked: unsent === 0 || isCommitting(warehouse) };
}

export const saveNotes = (warehouseID: number, notes: string): Promise<void> =>
  inventoryCountBatch.saveNotes(userId(), warehouseID, replaceBrokenJSON(notes));

/** "new": what was not sent yet goes into a batch of its own. "append": into the closed one all the same. */
export type ClosedBatchChoice = 'new' | 'append' | 'cancel';

const closed = 3;

/**
 * Returns the message for the user, or undefined if the user has cancelled. If the server has closed the batch, `ask`
 * gets the date on which the batch was created. `ask` returns undefined if the user is signed out before they answer.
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
      // Whoever has signed in meanwhile is not to answer for him.
      currentSession.require(session.sessionId);
      const choice = await ask(reply?.createdDate ?? '');
      if (!choice) return notCommitted(2038);
      if (choice === 'cancel') return undefined;
      if (choice === 'new') await beginNewBatch(session.userId, warehouse.id);
    }
    return uploadWarehouseCount(session, warehouse.id, onAccepted);
  });
}
