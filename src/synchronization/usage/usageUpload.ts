/**
 * Sends the usage of a case. Each upload contains the whole usage, and the server replaces its version. The upload also
 * contains the last time stamp that this device got from the server. If somebody else has changed the usage since, the
 * server has a newer time stamp, and refuses the upload.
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
/** Milliseconds to wait for each unit before the first repeat. The server may still be processing the first request. */
const firstPause = 1500;

interface UsageReply {
  readonly errorCode?: string | number | null;
  readonly errorMessage?: string | null;
  readonly usageTimestamp?: string | null;
}

interface Answer extends Reply {
  /** The number of times that the batch was sent. */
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

/** Sends one batch, and repeats it if the request fails. The server recognises a batch that it has already stored. */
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

/**
 * The cause of the error if the server refuses the usage because it has a newer version. `isOvertaken`: true if this
 * version came from somebody else. See `findUnanswered`.
 */
class UsageConflict extends Error {
  constructor(readonly isOvertaken: boolean | undefined) {
    super();
  }
}

/**
 * The session of the first upload of a case that got no answer. The key names the case, for example "north/7/2105". If
 * an upload is repeated in the same session, the server accepts it again. If the server refuses the repeated upload,
 * somebody else has changed the usage.
 */
const sendingSessions = new Map<string, string>();

/** The keys of cases with an upload that the server has not answered, but may still be processing. */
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

/**
 * True if the user has set the price of a new unit to 0. The server takes this for a missing price, and uses the list
 * price. It accepts a price of 0 only for a unit that it already has.
 */
const isGivenAway = ({ usageItemId, unitActualPrice, unitListPrice, priceException }: UsageRow): boolean =>
  !usageItemId && Number(unitActualPrice) === 0 && Number(unitListPrice) > 0 && priceException !== '';

/** Returns the new time stamp of the usage. Some replies contain it in `errorMessage`. */
function newTimestamp({ usageTimestamp, errorMessage }: UsageReply): string {
  return String(usageTimestamp || (/^\d+(\.\d+)?$/.test(errorMessage ?? '') ? errorMessage : ''));
}

/**
 * Sends all usage of the case. Returns a warning if the server has accepted the usage, but reports a problem with the
 * order. Rejects if the server could not store a unit. The server does not say which unit, so none counts as accepted,
 * and the next upload sends all of them again.
 */
async function sendAll(session: SendingSession, caseId: number): Promise<NumberedError | undefined> {
  const { customer, userId } = session;
  const [rows, removed, detail] = await Promise.all([
    usage.selectGroupSync(userId, caseId),
    removedUsage.select(userId, caseId),
    caseDetailFull.selectUnConfirmed(userId, caseId),
  ]);
  requireOpen(customer);
  // The data on this device was deleted during the save. An empty upload would delete the usage on the server, too.
  if (!detail) throw new Error(`Case ${caseId} is not on this device any more.`);
  const lines = packUsage(rows);
  const sessionKey = `${customer}/${userId}/${caseId}`;
  // Do not store the session of several batches, because the server recognises a repeated batch only if it is the last.
  if (lines.length > usageBatchSize) sendingSessions.delete(sessionKey);
  else if (![...rows, ...removed].some(isUnanswered)) sendingSessions.set(sessionKey, session.sessionId);
  const newUnits = rows.filter(({ usageItemId }) => usageItemId === null);
  // The first row id serves as the number of the upload, because units of later uploads have higher row ids.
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
          // Only the units that were sent: the user may have added others during the upload.
          ...usage.steps.commit(rows),
          ...usage.steps.setListPriceOnServer(givenAway),
          ...removedUsage.steps.removeAccepted(removed),
        ]
      : []),
  ]);
  if (warning && !isStored) throw warning;
  // The server may still be processing an earlier upload without an answer, and store old usage. Send again: the server
  // then has a new time stamp, and refuses the earlier upload.
  if (late.delete(sessionKey)) return (await sendAll(session, caseId)) ?? warning;
  if (givenAway.length === 0) return warning;
  await takeOverUsage(session, caseId, false);
  return (await sendRest(session, caseId)) ?? warning;
}

/** True if the server lacks units, changes or removals of the case. Only then the usage is sent with the case. */
export async function hasUnsentUsage(userId: Id, caseId: number): Promise<boolean> {
  const units = await usage.getNotCommittedCountByUserIdCaseId(userId, caseId);
  return units > 0 || (await removedUsage.select(userId, caseId)).length > 0;
}

/** Sends the usage after `takeOverUsage`, if the merged usage still differs from the server's. */
const sendRest = async (session: SendingSession, caseId: number, send = sendAll) =>
  (await hasUnsentUsage(session.userId, caseId)) ? send(session, caseId) : undefined;

/** Sends the usage. If the server refuses it because somebody else has changed it, merges both and sends the result. */
const sendOrMerge: typeof sendAll = (session, caseId) =>
  sendAll(session, caseId).catch(async (error: NumberedError) => {
    if (!(error.cause instanceof UsageConflict)) throw error;
    await takeOverUsage(session, caseId, error.cause.isOvertaken).catch(() => {
      throw error;
    });
    return sendRest(session, caseId);
  });

/**
 * True if somebody else has certainly changed the usage: the server has a new time stamp, and this device has sent no
 * usage without an answer, which could also be the reason for the new time stamp.
 */
async function isOutdated(userId: Id, caseId: number, { caseServiceEntityWS }: CaseReply): Promise<boolean> {
  const [detail, units, removed] = await Promise.all([
    caseDetailFull.selectUnConfirmed(userId, caseId),
    usage.selectUsagesByCaseId(userId, caseId),
    removedUsage.select(userId, caseId),
  ]);
  const [known, latest] = [detail, caseServiceEntityWS].map((one) => String(one?.usageTimestamp ?? ''));
  // `detail` is null if the data on this device was deleted meanwhile.
  return detail !== null && known !== latest && ![...units, ...removed].some(isUnanswered);
}

/**
 * Sends the usage of a case. If the server has a newer version, merges both versions first. Rejects if the server
 * refuses the usage or does not answer. `present`: the server's current version of the case, undefined for a new case.
 */
export const uploadUsage = (
  session: SendingSession,
  caseId: number,
  present: CaseReply | undefined,
): Promise<NumberedError | undefined> =>
  whileAwake(async () => {
    const isOvertaken = present !== undefined && (await isOutdated(session.userId, caseId, present));
    // Do not send outdated usage. If the first request got no answer and its repeat was refused, it would look as if
    // the first request had been stored. Do not send units without their ids either. The server would store them under
    // new ids, and a colleague who has removed one of them would see it again.
    if (isOvertaken || (await usage.lacksIds(session.userId, caseId))) {
      await takeOverUsage(session, caseId, isOvertaken, present);
      return sendRest(session, caseId, sendOrMerge);
    }
    if (present) await takeOverPrices(session, caseId, present);
    return sendOrMerge(session, caseId);
  });
