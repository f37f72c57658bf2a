/**
 * Sends the count of a warehouse, which the server stores as a batch. If an answer was lost, the units are sent again
 * with the same ids, so that the server recognises them.
 */
import { STATUS_CODE } from '../../core/enums.ts';
import { replaceBrokenJSON } from '../../core/inputFilters.ts';
import type { NumberedError } from '../../core/NumberedError.ts';
import { executeTransaction } from '../../database/commands.ts';
import { type CountBatch, inventoryCountBatch } from '../../database/counts/inventoryCountBatch.ts';
import {
  inventoryCountWarehouse,
  type WarehouseUnit,
} from '../../database/counts/inventoryCountWarehouse.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import type { Session } from '../../database/session/currentSession.ts';
import { signaturePicture } from '../../platform/signaturePicture.ts';
import { requireSession } from '../endedSession.ts';
import { methods, type ServiceValues } from '../methods.ts';
import { notCommitted, sendCount } from './countUpload.ts';

interface CountReply {
  /** The number of accepted lines. */
  readonly count: number;
  readonly batchId: number;
}

interface BatchStatus {
  /** 3 if the batch is closed. */
  readonly status: number;
  readonly createdDate: string;
}

/** Converts YYMMDD to MMDD20YY, for example "300115" to "01152030". */
const packExpirationDate = (date: string) =>
  date.trim() ? `${date.slice(2, 6)}20${date.slice(0, 2)}` : 'null';

function packUnit(unit: WarehouseUnit): string {
  const { id, articleNumber, catalog, lotCode, sessionId, expirationDate, itemUniqueId } = unit;
  return [
    articleNumber,
    catalog,
    lotCode,
    `${sessionId}-${id}`,
    packExpirationDate(expirationDate),
    itemUniqueId,
  ].join('||');
}

/** The values that all requests of one upload contain in addition to their lines. */
type BatchValues = Omit<ServiceValues<'postInventoryCountWarehouse'>, 'inventoryScanDetail'> & {
  /** 0 if the server has not opened a batch yet. */
  readonly batchId: number;
};

/** Returns an empty list if nobody has signed. */
async function packSignature(name: string | null, strokes: string | null) {
  return strokes ? [name, encodeURIComponent(await signaturePicture(strokes))] : [];
}

/**
 * Returns the batch of the warehouse. If the batch has no `handheldBatchId` yet, this id is stored first. The server
 * recognises the count by this id and the id of the batch's row.
 */
async function nameBatch({ userId, sessionId }: Session, warehouseID: number): Promise<CountBatch> {
  const batch = await inventoryCountBatch.select(userId, warehouseID);
  if (batch?.handheldBatchId) return batch;
  await inventoryCountBatch.saveHandheldBatchId(userId, warehouseID, `${sessionId}-${warehouseID}`);
  const named = await inventoryCountBatch.select(userId, warehouseID);
  if (!named) throw new Error(`The batch of warehouse ${warehouseID} was not stored.`);
  return named;
}

async function readBatch(session: Session, warehouseID: number): Promise<BatchValues> {
  const { customer, sessionId } = session;
  const batch = await nameBatch(session, warehouseID);
  const { accountSignatureName, accountSignature, salesRepSignatureName, salesRepSignature } = batch;
  const [accountName, accountData] = await packSignature(accountSignatureName, accountSignature);
  const [salesRepName, salesRepData] = await packSignature(salesRepSignatureName, salesRepSignature);
  return {
    customer,
    sessionId,
    warehouseID,
    batchId: batch.batchId ?? 0,
    notes: replaceBrokenJSON(batch.notes) ?? '',
    handheldBatchId: `${batch.handheldBatchId}-${batch.id}`,
    accountSignatureName: accountName,
    accountSignatureData: accountData,
    salesRepSignatureName: salesRepName,
    salesRepSignatureData: salesRepData,
  };
}

/** Empty values for the request that opens a batch. Notes and signatures are sent later, with the units. */
const noContent = {
  notes: '',
  accountSignatureName: '',
  accountSignatureData: '',
  salesRepSignatureName: '',
  salesRepSignatureData: '',
};

/** Stores whether the server has accepted the units. Returns undefined if there is no valid answer. */
async function post(
  session: Session,
  batch: BatchValues,
  units: readonly WarehouseUnit[],
): Promise<CountReply | undefined> {
  requireOpen(session.customer);
  await inventoryCountWarehouse.markAsSent(units.map(({ id }) => id));
  const reply = await methods.postInventoryCountWarehouse({
    ...batch,
    inventoryScanDetail: units.map(packUnit),
  });
  if (reply.status !== STATUS_CODE.OK) {
    await requireSession(session, reply);
    return undefined;
  }
  const { count, batchId: newId } = reply.data as CountReply;
  const batchId = Number(newId) || batch.batchId;
  if (batchId <= 0) return undefined;
  requireOpen(session.customer);
  const accepted = Number(count) === units.length ? units : [];
  await executeTransaction('customer', [
    ...inventoryCountWarehouse.steps.updateSectionCommitted(accepted.map(({ id }) => id)),
    ...inventoryCountBatch.steps.saveBatchId(session.userId, Number(batch.warehouseID), batchId),
  ]);
  return { count: accepted.length, batchId };
}

/**
 * Sends the units that the user of `session` has counted, even if another user signs in during the upload. Returns the
 * message for the user.
 */
export async function uploadWarehouseCount(
  session: Session,
  warehouseID: number,
  onAccepted: () => unknown,
): Promise<NumberedError> {
  let batch: BatchValues | undefined;

  async function send(units: readonly WarehouseUnit[]): Promise<number | undefined> {
    batch ??= await readBatch(session, warehouseID);
    const batchId = batch.batchId || (await post(session, { ...batch, ...noContent }, []))?.batchId;
    const posted = batchId ? await post(session, { ...batch, batchId }, units) : undefined;
    batch = { ...batch, batchId: posted?.batchId ?? 0 };
    if (posted) onAccepted();
    return posted?.count;
  }

  return sendCount({
    session,
    lines: await inventoryCountWarehouse.selectGroupToSync(session.userId, warehouseID),
    send,
    async fail() {
      await inventoryCountWarehouse.markAsFailed(session.userId, warehouseID);
      return notCommitted(2038);
    },
  });
}

/** Returns null if the server does not know the batch. Rejects if there is no valid answer. */
export async function requestBatchStatus(session: Session, batchId: number): Promise<BatchStatus | null> {
  const { customer, sessionId } = session;
  const reply = await methods.getInventoryCountStatus({ customer, sessionId, batchId });
  if (reply.status === STATUS_CODE.ERROR) {
    await requireSession(session, reply);
    throw new Error(`The status of batch ${batchId} is not known.`);
  }
  return reply.data as BatchStatus | null;
}
