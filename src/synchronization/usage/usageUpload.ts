/**
 * Sends the usage of a case, always all of it: the server replaces what it has. Each request carries the time stamp
 * that the server handed out last. By that it notices when somebody else has changed the usage since.
 */
import { STATUS_CODE } from '../../core/enums.ts';
import { type Id, isSameId } from '../../core/id.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { pause } from '../../core/pause.ts';
import type { Reply } from '../../core/requests.ts';
import { caseDetailFull } from '../../database/case/caseDetailFull.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import { executeTransaction } from '../../database/commands.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import type { Session } from '../../database/session/currentSession.ts';
import type { Steps } from '../../database/steps.ts';
import { type RemovedUnit, removedUsage } from '../../database/usage/removedUsage.ts';
import { unchangedUsage } from '../../database/usage/unchangedUsage.ts';
import { type ArrivedUnit, type DownloadedUsage, usage } from '../../database/usage/usage.ts';
import type { SentUsage, UsageRow } from '../../database/usage/usageReads.ts';
import { whileAwake } from '../../platform/keepAwake.ts';
import { requestCase } from '../case/requestCase.ts';
import { methods } from '../methods.ts';
import { Silence } from '../silence.ts';
import { mapUsage, plain } from './usageMapping.ts';

const usageBatchSize = 5000;

const mostSends = 26;
/** For each line of the case: so long the server may still be busy with a request that it has not answered. */
const firstPause = 1500;

interface UsageReply {
  readonly errorCode?: string | number | null;
  readonly errorMessage?: string | null;
  readonly usageTimestamp?: string | null;
}

interface Answer extends Reply {
  /** How often the batch was sent. */
  readonly sends: number;
}

const orNone = (value: unknown) => Number(value) || '';
const orZero = (value: unknown) => value || 0;

export function packUsage(rows: readonly SentUsage[]): string[] {
  return rows
    .filter(({ quantity }) => quantity > 0)
    .map((row, index) =>
      [
        index + 1,
        plain(row.catalog),
        plain(row.lotCode),
        row.usageTypeId === 3 ? '' : orNone(row.kitItemId),
        orZero(row.shipTo),
        orZero(row.inventoryLoc),
        orZero(row.unitListPrice),
        orZero(row.unitActualPrice),
        row.priceException === null || String(row.priceException) === 'null' ? 0 : row.priceException,
        plain(row.notes),
        orNone(row.replShipMethod),
        row.rfid ?? '',
        orNone(row.usageItemId),
        orNone(row.usageTypeId),
        row.quantity,
      ].join('||'),
    );
}

/** Repeats a request that gets no good answer: the server knows a batch that it has already. */
async function sendBatch(
  { customer, sessionId }: Session,
  caseId: number,
  usageTimestamp: string,
  batch: { readonly lines: readonly string[]; readonly number: number; readonly lineCount: number },
): Promise<Answer> {
  const values = {
    customer,
    sessionId,
    caseId,
    usageTimestamp,
    usageItems: batch.lines,
    requestNum: batch.number,
  };
  for (let sends = 1; ; sends++) {
    const reply = await methods.updateCaseUsageItemsV2(values);
    if (reply.status === STATUS_CODE.OK || sends === mostSends) return { ...reply, sends };
    if (sends === 1) await pause(firstPause * batch.lineCount);
  }
}

/** Somebody else has changed the usage since this device got it. */
class UsageConflict extends Error {}

function refusal({ errorCode, errorMessage }: UsageReply, sends: number): NumberedError {
  const isConflict = String(errorCode) === '1';
  const options = isConflict ? { cause: new UsageConflict() } : undefined;
  if (sends === 2 && !isConflict) {
    return new NumberedError(1067, `${message('msgErrorUsageNotSaved')} ${errorMessage ?? ''}`);
  }
  const text = message('msgErrorOccurredSavingUsageItem');
  return new NumberedError(sends === 2 ? 1066 : 2199, text, options);
}

const notStored = 2092;

const warnings: Readonly<Record<string, readonly [number: number, key: string]>> = {
  usage: [notStored, 'msgErrorOccurredSavingUsageItem'],
  order: [2093, 'msgErrorOccurredSavingOrderItem'],
};

/** The server may give the new stamp as its message. */
function newTimestamp({ usageTimestamp, errorMessage }: UsageReply): string {
  return String(usageTimestamp || (/^\d+(\.\d+)?$/.test(errorMessage ?? '') ? errorMessage : ''));
}

/**
 * Resolves with what the server warns of, although it has accepted everything. One that could not store a line does not
 * say which: then none counts as accepted, and the next send replaces them all.
 */
async function sendAll(session: Session, caseId: number): Promise<NumberedError | undefined> {
  const { customer, userId } = session;
  const [rows, removed, detail] = await Promise.all([
    usage.selectGroupSync(userId, caseId),
    removedUsage.select(userId, caseId),
    caseDetailFull.selectUnConfirmed(userId, caseId),
  ]);
  requireOpen(customer);
  // The device was emptied since the case was sent. No lines would take away those that the server has.
  if (!detail) throw new Error(`Case ${caseId} is not on this device any more.`);
  const lines = packUsage(rows);
  const newUnits = rows.filter(({ usageItemId }) => usageItemId === null);
  await executeTransaction('customer', [
    ...usage.steps.setSent(newUnits, 0),
    ...unchangedUsage.steps.setSent(userId, caseId, 0),
  ]);
  let timestamp = detail.usageTimestamp ?? '';
  let warning: NumberedError | undefined;
  for (let start = 0; start === 0 || start < lines.length; start += usageBatchSize) {
    const batch = {
      lines: lines.slice(start, start + usageBatchSize),
      number: start / usageBatchSize + 1,
      lineCount: lines.length,
    };
    const answer = await sendBatch(session, caseId, timestamp, batch);
    if (answer.status !== STATUS_CODE.OK) {
      throw new NumberedError(2199, message('msgErrorOccurredSavingUsageItem'), Silence.of(answer));
    }
    const reply = answer.data as UsageReply;
    const [number, key = ''] = warnings[reply.errorMessage ?? ''] ?? [];
    if (number && warning?.number !== notStored) warning = new NumberedError(number, message(key));
    if (String(reply.errorCode) !== '0') {
      const hasNone = start === 0 && answer.sends === 1;
      const hadNone = rows.every(({ usageItemId }) => usageItemId !== 0);
      if (hasNone) {
        requireOpen(customer);
        await executeTransaction('customer', [
          ...usage.steps.setSent(newUnits, null),
          ...(hadNone ? unchangedUsage.steps.setSent(userId, caseId, null) : []),
        ]);
      }
      throw refusal(reply, answer.sends);
    }
    timestamp = newTimestamp(reply);
  }
  requireOpen(customer);
  const isStored = warning?.number !== notStored;
  await executeTransaction('customer', [
    ...storeTimestamp(userId, caseId, timestamp),
    ...(isStored ? [...usage.steps.commitSent(rows), ...removedUsage.steps.removeAccepted(removed)] : []),
  ]);
  if (warning && !isStored) throw warning;
  return warning;
}

const storeTimestamp = (userId: Session['userId'], caseId: number, timestamp: string | null): Steps => [
  ...caseHeaders.steps.updateUsageTimestamp(userId, caseId, timestamp),
  ...caseDetailFull.steps.updateUsageTimestamp(userId, caseId, timestamp),
];

/**
 * An upload whose answer was lost may have arrived before somebody else changed the usage. Its units then stand among
 * the server's lines, where this device sees them for the first time.
 */
function findArrived(
  units: readonly Pick<RemovedUnit | UsageRow, 'id' | 'usageItemId' | 'catalog' | 'lotCode'>[],
  lines: readonly Pick<DownloadedUsage, 'id' | 'catalog' | 'lotCode'>[],
): ArrivedUnit[] {
  const item = ({ catalog, lotCode }: Pick<DownloadedUsage, 'catalog' | 'lotCode'>) =>
    `${plain(catalog)}|${plain(lotCode)}`.toUpperCase();
  const taken = new Set(units.map(({ usageItemId }) => Number(usageItemId)));
  return units.flatMap((unit) => {
    if (unit.usageItemId !== 0) return [];
    const line = lines.find(({ id, ...one }) => !taken.has(Number(id)) && item(one) === item(unit));
    if (!line) return [];
    taken.add(Number(line.id));
    return [{ id: unit.id, usageItemId: line.id }];
  });
}

/** The server's lines take the places of those that it had accepted; what was entered here since stays. */
async function takeOverUsage(session: Session, caseId: number): Promise<void> {
  const { customer, userId } = session;
  const reply = await requestCase(session, caseId);
  const { assignedInventoryItems, usageTimestamp } = reply.caseServiceEntityWS;
  const { rows } = mapUsage(reply.caseUsageFull, assignedInventoryItems);
  const units = await usage.selectUsagesByCaseId(userId, caseId);
  const removed = await removedUsage.select(userId, caseId);
  const arrived = findArrived(units, rows);
  const others = rows.filter(({ id }) => !arrived.some(({ usageItemId }) => isSameId(usageItemId, id)));
  const goingIds = [...removed, ...findArrived(removed, others)].map(({ usageItemId }) =>
    Number(usageItemId),
  );
  requireOpen(customer);
  await executeTransaction('customer', [
    ...usage.steps.replaceCommitted(
      userId,
      caseId,
      rows.filter(({ id }) => !goingIds.includes(Number(id))),
      arrived,
    ),
    ...storeTimestamp(userId, caseId, usageTimestamp),
  ]);
}

/** Also removals alone. */
export async function hasUnsentUsage(userId: Id, caseId: number): Promise<boolean> {
  const units = await usage.getNotCommittedCountByUserIdCaseId(userId, caseId);
  return units > 0 || (await removedUsage.select(userId, caseId)).length > 0;
}

/** Rejects with a `NumberedError` when the server has refused it, or not answered in the end. */
export const uploadUsage = (session: Session, caseId: number): Promise<NumberedError | undefined> =>
  whileAwake(() =>
    sendAll(session, caseId).catch(async (error: NumberedError) => {
      if (!(error.cause instanceof UsageConflict)) throw error;
      await takeOverUsage(session, caseId).catch(() => {
        throw error;
      });
      // Without changes of its own the device has now what the server has.
      return (await hasUnsentUsage(session.userId, caseId)) ? sendAll(session, caseId) : undefined;
    }),
  );
