/**
 * Sends the usage of a case. Each upload contains the whole usage, and the last time stamp that this device got from
 * the server. If somebody else has changed the usage since then, the server refuses the upload.
 */
import type { Id } from '../../core/id.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { caseDetailFull } from '../../database/case/caseDetailFull.ts';
import { executeTransaction } from '../../database/commands.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import type { Session } from '../../database/session/currentSession.ts';
import type { Steps } from '../../database/steps.ts';
import { removedUsage } from '../../database/usage/removedUsage.ts';
import { isUnanswered } from '../../database/usage/unitChanges.ts';
import { usage } from '../../database/usage/usage.ts';
import type { UsageRow } from '../../database/usage/usageReads.ts';
import { whileAwake } from '../../platform/keepAwake.ts';
import type { CaseReply } from '../case/caseReply.ts';
import type { SendingSession } from '../sendingSession.ts';
import { Silence } from '../silence.ts';
import { storeTimestamp, takeOverPrices, takeOverUsage } from './takeOverUsage.ts';
import {
  packUsage,
  refusalError,
  type SentLines,
  sendLines,
  UsageConflict,
  usageBatchSize,
} from './usageRequests.ts';

/**
 * For each case, the session in which its usage was last sent. If several uploads in a row got no answer, the session
 * of the first one. In the same session, the server accepts a repeated upload, unless somebody else has changed the
 * usage.
 */
const sendingSessions = new Map<string, string>();

/** The cases with an unanswered upload that the server may still be processing. */
const late = new Set<string>();

const keyOf = ({ customer, userId }: Session, caseId: number) => `${customer}/${userId}/${caseId}`;

interface StoredUsage {
  readonly units: readonly UsageRow[];
  readonly removed: readonly UsageRow[];
  readonly timestamp: string;
}

async function readUsage({ customer, userId }: Session, caseId: number): Promise<StoredUsage> {
  const [units, removed, detail] = await Promise.all([
    usage.selectGroupSync(userId, caseId),
    removedUsage.select(userId, caseId),
    caseDetailFull.selectUnConfirmed(userId, caseId),
  ]);
  requireOpen(customer);
  // If the database was emptied meanwhile, send nothing: an empty upload would delete the usage on the server.
  if (!detail) throw new Error(`Case ${caseId} is not on this device any more.`);
  return { units, removed, timestamp: detail.usageTimestamp ?? '' };
}

const wasNeverSent = ({ usageItemId }: UsageRow) => usageItemId === null;

/**
 * Returns the database steps that store which new units and which values are sent. If the upload gets no answer, this
 * shows what the server may have.
 */
function markAsSent(userId: Id, caseId: number, units: readonly UsageRow[]): Steps {
  const newUnits = units.filter(wasNeverSent);
  // Use the first row id as the number of the upload, because later units have higher row ids.
  return [
    ...usage.steps.setSent(newUnits, 0, newUnits[0]?.id),
    ...usage.steps.keepSentValues(userId, caseId),
  ];
}

/** `units`: the units as they were before `markAsSent`. */
const unmarkAsSent = (units: readonly UsageRow[]): Steps => [
  ...usage.steps.setSent(units.filter(wasNeverSent), null),
  ...usage.steps.takeBackSentValues(units),
];

async function sendStored(session: SendingSession, caseId: number, stored: StoredUsage): Promise<SentLines> {
  const { customer, userId, sessionId } = session;
  const { units, removed, timestamp } = stored;
  const key = keyOf(session, caseId);
  const lines = packUsage(units);
  // Store the session only for a single batch: if several batches are repeated, the server recognises only the last.
  if (lines.length > usageBatchSize) sendingSessions.delete(key);
  else if (![...units, ...removed].some(isUnanswered)) sendingSessions.set(key, sessionId);
  await executeTransaction('customer', markAsSent(userId, caseId, units));
  const sent = await sendLines(session, caseId, timestamp, lines);
  if (sent.failed) {
    late.add(key);
    throw new NumberedError(2199, message('msgErrorOccurredSavingUsageItem'), Silence.of(sent.failed));
  }
  if (!sent.refused) return sent;
  const isNothingStored = sent.accepted.length === 0 && sent.sends === 1;
  if (isNothingStored) {
    requireOpen(customer);
    await executeTransaction('customer', unmarkAsSent(units));
  }
  throw refusalError(sent.refused, sent.sends, sendingSessions.get(key) === sessionId);
}

/**
 * True if the user has set the price of a new unit to 0. The server then uses the list price, because it accepts a
 * price of 0 only for units that it already has.
 */
const isGivenAway = ({ usageItemId, unitActualPrice, unitListPrice, priceException }: UsageRow): boolean =>
  !usageItemId && Number(unitActualPrice) === 0 && Number(unitListPrice) > 0 && priceException !== '';

/**
 * Stores that the server has accepted the usage. Returns a warning if the server could not save an order item. Rejects
 * if the server could not save a unit. The server does not say which unit, so the next upload sends all units again.
 */
async function accept(
  { customer, userId }: Session,
  caseId: number,
  { units, removed }: StoredUsage,
  { accepted, timestamp }: SentLines,
): Promise<NumberedError | undefined> {
  const problems = accepted.map(({ errorMessage }) => errorMessage);
  const isComplete = !problems.includes('usage');
  requireOpen(customer);
  await executeTransaction('customer', [
    ...storeTimestamp(userId, caseId, timestamp),
    ...(isComplete
      ? [
          // Units that the user has added during the upload stay unsent.
          ...usage.steps.commit(units),
          ...usage.steps.setListPriceOnServer(units.filter(isGivenAway)),
          ...removedUsage.steps.removeAccepted(removed),
        ]
      : []),
  ]);
  if (!isComplete) throw new NumberedError(2092, message('msgErrorOccurredSavingUsageItem'));
  return problems.includes('order')
    ? new NumberedError(2093, message('msgErrorOccurredSavingOrderItem'))
    : undefined;
}

async function sendAll(session: SendingSession, caseId: number): Promise<NumberedError | undefined> {
  const stored = await readUsage(session, caseId);
  const sent = await sendStored(session, caseId, stored);
  const warning = await accept(session, caseId, stored, sent);
  // The server may still process an earlier, unanswered upload and overwrite the usage with old values. So send the
  // usage again: this changes the time stamp, and the server then refuses the earlier upload.
  if (late.delete(keyOf(session, caseId))) return (await sendAll(session, caseId)) ?? warning;
  if (!stored.units.some(isGivenAway)) return warning;
  // The server ignores a price of 0 for a new unit. It has the units now, so send these prices again.
  await takeOverUsage(session, caseId, false);
  return (await sendRest(session, caseId)) ?? warning;
}

export async function hasUnsentUsage(userId: Id, caseId: number): Promise<boolean> {
  const units = await usage.getNotCommittedCountByUserIdCaseId(userId, caseId);
  return units > 0 || (await removedUsage.select(userId, caseId)).length > 0;
}

/** Sends the merged usage, unless the server already has the same usage. */
const sendRest = async (session: SendingSession, caseId: number, send = sendAll) =>
  (await hasUnsentUsage(session.userId, caseId)) ? send(session, caseId) : undefined;

/** Sends the usage. If the server has a newer version, merges the two versions and sends the result. */
const sendOrMerge: typeof sendAll = (session, caseId) =>
  sendAll(session, caseId).catch(async (error: NumberedError) => {
    if (!(error.cause instanceof UsageConflict)) throw error;
    await takeOverUsage(session, caseId, error.cause.isOvertaken).catch(() => {
      throw error;
    });
    return sendRest(session, caseId);
  });

/**
 * True if somebody else has certainly changed the usage: the server has a new time stamp, which cannot come from an
 * unanswered upload of this device.
 */
async function isOutdated(userId: Id, caseId: number, { caseServiceEntityWS }: CaseReply): Promise<boolean> {
  const [detail, units, removed] = await Promise.all([
    caseDetailFull.selectUnConfirmed(userId, caseId),
    usage.selectUsagesByCaseId(userId, caseId),
    removedUsage.select(userId, caseId),
  ]);
  const [known, latest] = [detail, caseServiceEntityWS].map((one) => String(one?.usageTimestamp ?? ''));
  // `detail` is null if the database was emptied meanwhile.
  return detail !== null && known !== latest && ![...units, ...removed].some(isUnanswered);
}

/**
 * Rejects if the server refuses the usage or does not answer. `present`: the server's version of the case, or undefined
 * if the case is new.
 */
export const uploadUsage = (
  session: SendingSession,
  caseId: number,
  present: CaseReply | undefined,
): Promise<NumberedError | undefined> =>
  whileAwake(async () => {
    const isOvertaken = present !== undefined && (await isOutdated(session.userId, caseId, present));
    // Merge the usage before the upload in two cases:
    //
    // - The server has a newer version, and would refuse the upload. If the first request was lost and the second one
    //   was refused, this would look as if the first one had arrived.
    // - The server's ids of accepted units are not known. Without the ids, the server would store these units again,
    //   even if another user has removed them.
    if (isOvertaken || (await usage.lacksIds(session.userId, caseId))) {
      await takeOverUsage(session, caseId, isOvertaken, present);
      return sendRest(session, caseId, sendOrMerge);
    }
    if (present) await takeOverPrices(session, caseId, present);
    return sendOrMerge(session, caseId);
  });
