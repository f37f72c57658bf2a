/**
 * Sends the usage of a case, always all of it: the server replaces what it has. Each request carries the time stamp
 * that the server handed out last. By that it notices when somebody else has changed the usage since.
 */
import { STATUS_CODE } from '../../core/enums.ts';
import type { Id } from '../../core/id.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { pause } from '../../core/pause.ts';
import type { Reply } from '../../core/requests.ts';
import { caseDetailFull } from '../../database/case/caseDetailFull.ts';
import { executeTransaction } from '../../database/commands.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import { plain } from '../../database/usage/alikeUnits.ts';
import { removedUsage } from '../../database/usage/removedUsage.ts';
import { isUnanswered } from '../../database/usage/unitChanges.ts';
import { usage } from '../../database/usage/usage.ts';
import type { UsageRow } from '../../database/usage/usageReads.ts';
import { whileAwake } from '../../platform/keepAwake.ts';
import type { CaseReply } from '../case/caseReply.ts';
import { methods } from '../methods.ts';
import type { SendingSession } from '../sendingSession.ts';
import { Silence } from '../silence.ts';
import { storeTimestamp, takeOverPrices, takeOverUsage } from './takeOverUsage.ts';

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

export function packUsage(rows: readonly UsageRow[]): string[] {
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
  { customer, sessionId, signal }: SendingSession,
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
    signal,
  };
  for (let sends = 1; ; sends++) {
    const reply = await methods.updateCaseUsageItemsV2(values);
    if (reply.status === STATUS_CODE.OK || sends === mostSends || signal?.aborted) return { ...reply, sends };
    if (sends === 1) await pause(firstPause * batch.lineCount, signal);
  }
}

/** Somebody else has changed the usage since this device got it. */
class UsageConflict extends Error {
  constructor(readonly isOvertaken: boolean | undefined) {
    super();
  }
}

/**
 * By customer, user and case: the session in which all usage went out that got no answer. From the same session the server
 * takes it again, unless somebody else has changed the usage since.
 */
const sendingSessions = new Map<string, string>();

/** By the same key: the server may still be busy with usage that it has not answered. */
const late = new Set<string>();

function refusal(
  { errorCode, errorMessage }: UsageReply,
  sends: number,
  isSameSession: boolean,
): NumberedError {
  const isConflict = String(errorCode) === '1';
  const options = isConflict
    ? { cause: new UsageConflict(sends === 1 && (isSameSession || undefined)) }
    : undefined;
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

/** In a new line a price of 0 stands for none, and it gets its list price. One that the server has keeps it. */
const isGivenAway = ({ usageItemId, unitActualPrice, unitListPrice, priceException }: UsageRow): boolean =>
  !usageItemId && Number(unitActualPrice) === 0 && Number(unitListPrice) > 0 && priceException !== '';

/** The server may give the new stamp as its message. */
function newTimestamp({ usageTimestamp, errorMessage }: UsageReply): string {
  return String(usageTimestamp || (/^\d+(\.\d+)?$/.test(errorMessage ?? '') ? errorMessage : ''));
}

/**
 * Resolves with what the server warns of, although it has accepted everything. One that could not store a line does not
 * say which: then none counts as accepted, and the next send replaces them all.
 */
async function sendAll(session: SendingSession, caseId: number): Promise<NumberedError | undefined> {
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
  const sessionKey = `${customer}/${userId}/${caseId}`;
  // Of several batches the server may know only the last again.
  if (lines.length > usageBatchSize) sendingSessions.delete(sessionKey);
  else if (![...rows, ...removed].some(isUnanswered)) sendingSessions.set(sessionKey, session.sessionId);
  const newUnits = rows.filter(({ usageItemId }) => usageItemId === null);
  // Row ids only grow.
  const sending = newUnits[0]?.id;
  await executeTransaction('customer', [
    ...usage.steps.setSent(newUnits, 0, sending),
    ...usage.steps.keepSentValues(userId, caseId),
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
      late.add(sessionKey);
      throw new NumberedError(2199, message('msgErrorOccurredSavingUsageItem'), Silence.of(answer));
    }
    const reply = answer.data as UsageReply;
    const [number, key = ''] = warnings[reply.errorMessage ?? ''] ?? [];
    if (number && warning?.number !== notStored) warning = new NumberedError(number, message(key));
    if (String(reply.errorCode) !== '0') {
      if (start === 0 && answer.sends === 1) {
        requireOpen(customer);
        await executeTransaction('customer', [
          ...usage.steps.setSent(newUnits, null),
          ...usage.steps.takeBackSentValues(rows),
        ]);
      }
      throw refusal(reply, answer.sends, sendingSessions.get(sessionKey) === session.sessionId);
    }
    timestamp = newTimestamp(reply);
  }
  requireOpen(customer);
  const isStored = warning?.number !== notStored;
  const givenAway = rows.filter(isGivenAway);
  await executeTransaction('customer', [
    ...storeTimestamp(userId, caseId, timestamp),
    ...(isStored
      ? [
          // A slow phone may have stored others since.
          ...usage.steps.commit(rows),
          ...usage.steps.setListPriceOnServer(givenAway),
          ...removedUsage.steps.removeAccepted(removed),
        ]
      : []),
  ]);
  if (warning && !isStored) throw warning;
  // Once it has usage with the new stamp, the server refuses what it is still busy with.
  if (late.delete(sessionKey)) return (await sendAll(session, caseId)) ?? warning;
  if (givenAway.length === 0) return warning;
  await takeOverUsage(session, caseId, false);
  return (await sendRest(session, caseId)) ?? warning;
}

/** Whether the server lacks any of the usage, or of its removals. This alone decides whether usage goes along with a case. */
export async function hasUnsentUsage(userId: Id, caseId: number): Promise<boolean> {
  const units = await usage.getNotCommittedCountByUserIdCaseId(userId, caseId);
  return units > 0 || (await removedUsage.select(userId, caseId)).length > 0;
}

/** After `takeOverUsage`. Without changes of its own the device has then what the server has. */
const sendRest = async (session: SendingSession, caseId: number, send = sendAll) =>
  (await hasUnsentUsage(session.userId, caseId)) ? send(session, caseId) : undefined;

/** Once more with what somebody else has changed, if the server refuses it for that. */
const sendOver: typeof sendAll = (session, caseId) =>
  sendAll(session, caseId).catch(async (error: NumberedError) => {
    if (!(error.cause instanceof UsageConflict)) throw error;
    await takeOverUsage(session, caseId, error.cause.isOvertaken).catch(() => {
      throw error;
    });
    return sendRest(session, caseId);
  });

/**
 * Somebody else has changed the usage, and nothing of this device's can have arrived since. Were that sent first, and not
 * answered, the refusal of the next attempt would look like its arrival.
 */
async function isOutdated(userId: Id, caseId: number, { caseServiceEntityWS }: CaseReply): Promise<boolean> {
  const [detail, units, removed] = await Promise.all([
    caseDetailFull.selectUnConfirmed(userId, caseId),
    usage.selectUsagesByCaseId(userId, caseId),
    removedUsage.select(userId, caseId),
  ]);
  const [known, latest] = [detail, caseServiceEntityWS].map((one) => String(one?.usageTimestamp ?? ''));
  // The device may have been emptied since.
  return detail !== null && known !== latest && ![...units, ...removed].some(isUnanswered);
}

/**
 * `present`: the case as the server had it just now, unless it was posted only now. Rejects when the server has refused the
 * usage, or has not answered in the end.
 */
export const uploadUsage = (
  session: SendingSession,
  caseId: number,
  present: CaseReply | undefined,
): Promise<NumberedError | undefined> =>
  whileAwake(async () => {
    const isOvertaken = present !== undefined && (await isOutdated(session.userId, caseId, present));
    // A unit that is sent without the id under which the server has it becomes another one there, and whoever has removed it
    // would find it again.
    if (isOvertaken || (await usage.lacksIds(session.userId, caseId))) {
      await takeOverUsage(session, caseId, isOvertaken, present);
      return sendRest(session, caseId, sendOver);
    }
    if (present) await takeOverPrices(session, caseId, present);
    return sendOver(session, caseId);
  });
