/** Merges the usage of a case on this device with the server's version. */
import { message } from '../../core/messages.ts';
import { caseDetailFull } from '../../database/case/caseDetailFull.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import { KitItems } from '../../database/case/KitItems.ts';
import { unsentFields } from '../../database/case/unsentFields.ts';
import { executeTransaction } from '../../database/commands.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import type { Session } from '../../database/session/currentSession.ts';
import type { Steps } from '../../database/steps.ts';
import { itemOf } from '../../database/usage/alikeUnits.ts';
import { updateCaseUsages } from '../../database/usage/kitLinks.ts';
import { removedUsage } from '../../database/usage/removedUsage.ts';
import { usage } from '../../database/usage/usage.ts';
import type { CaseReply } from '../case/caseReply.ts';
import { requestCase } from '../case/requestCase.ts';
import type { SendingSession } from '../sendingSession.ts';
import { nameUnit, nameUnits } from './nameUnits.ts';
import { mapUsage } from './usageMapping.ts';
import { type ContestedValue, planUsage, type UsagePlan } from './usagePlan.ts';

export const storeTimestamp = (
  userId: Session['userId'],
  caseId: number,
  timestamp: string | null,
): Steps => [
  ...caseHeaders.steps.updateUsageTimestamp(userId, caseId, timestamp),
  ...caseDetailFull.steps.updateUsageTimestamp(userId, caseId, timestamp),
];

/** `isOvertaken`: see `findUnanswered`. */
export async function compareUsage(
  { userId }: Session,
  caseId: number,
  { caseUsageFull, caseServiceEntityWS }: CaseReply,
  isOvertaken: boolean | undefined,
) {
  const { rows: lines } = mapUsage(caseUsageFull, caseServiceEntityWS.assignedInventoryItems);
  const [units, removed, kitItems] = await Promise.all([
    usage.selectUsagesByCaseId(userId, caseId),
    removedUsage.select(userId, caseId),
    KitItems.selectByCaseId(userId, caseId),
  ]);
  return { lines, units, plan: planUsage({ lines, units, removed, kitItems, isOvertaken }) };
}

/** Returns one line of text for each value, for example "VPK-F01, L77: 210.50". */
const nameValues = (values: readonly ContestedValue[]): string =>
  values.map(({ unit, value }) => `${nameUnit(unit)}: ${value}`).join('\n');

const nameCounts = (alike: UsagePlan['alike']): string =>
  alike.map(({ unit, count }) => `${nameUnit(unit)}: ${message('msgNowCounted', count)}`).join('\n');

/** Returns messages about unexpected results, for example about units that somebody else has deleted. */
function noticesOf({ deleted, stillThere, doubtful, alike, usedTwice, capped, replaced, kept }: UsagePlan) {
  const counted = new Set([...alike.map(({ unit }) => unit), ...doubtful].map(itemOf));
  const notices = [
    ['msgUsageDeletedByOthers', nameUnits(deleted)],
    ['msgUsageStillThere', nameUnits(stillThere)],
    ['msgUsageInDoubt', nameUnits(doubtful)],
    ['msgUsageAlike', nameCounts(alike)],
    ['msgUsageUsedTwice', nameUnits(usedTwice.filter((unit) => !counted.has(itemOf(unit))))],
    ['msgPriceCapped', nameUnits(capped)],
    ['msgPlanReplaced', nameValues(replaced)],
    ['msgPlanKept', nameValues(kept)],
  ] as const;
  return notices.flatMap(([key, lines]) => (lines ? message(key, lines) : []));
}

/**
 * Stores the server's usage on this device, and keeps the user's unsent changes. `isOvertaken`: see `findUnanswered`.
 * `present`: the server's version of the case, if it is already downloaded.
 */
export async function takeOverUsage(
  session: SendingSession,
  caseId: number,
  isOvertaken: boolean | undefined,
  present?: CaseReply,
): Promise<void> {
  const { customer, userId } = session;
  const reply = present ?? (await requestCase(session, caseId));
  const { plan } = await compareUsage(session, caseId, reply, isOvertaken);
  requireOpen(customer);
  await executeTransaction('customer', [
    ...usage.steps.setSent(plan.neverThere, null),
    ...removedUsage.steps.setServerIds(plan.learned),
    ...removedUsage.steps.removeAccepted(plan.neverRemoved),
    ...usage.steps.linkToKits(plan.links),
    ...usage.steps.removeByIds(plan.deleted.map(({ id }) => id)),
    ...usage.steps.replaceCommitted(userId, caseId, plan.staying, plan.changed),
    ...storeTimestamp(userId, caseId, reply.caseServiceEntityWS.usageTimestamp),
    ...unsentFields.steps.keepNotices(userId, caseId, noticesOf(plan)),
  ]);
  // Find the kit items that are missing in the server's lines.
  await updateCaseUsages(userId, caseId);
}

/**
 * Stores the server's current prices before an upload. The office can correct a price without changing the time stamp
 * of the usage, and an upload with the old price would undo the correction. Other values of unchanged units stay,
 * because this device may have found a kit item or lot that the server does not have.
 */
export async function takeOverPrices(
  session: SendingSession,
  caseId: number,
  present: CaseReply,
): Promise<void> {
  const { customer, userId } = session;
  const units = await usage.selectUsagesByCaseId(userId, caseId);
  const known = new Set(units.map(({ usageItemId }) => usageItemId));
  const caseUsageFull = present.caseUsageFull.filter(({ id }) => known.has(Number(id)));
  const { plan } = await compareUsage(session, caseId, { ...present, caseUsageFull }, false);
  requireOpen(customer);
  await executeTransaction('customer', [
    ...usage.steps.setPrices(userId, caseId, plan.staying),
    ...usage.steps.replaceUnits(plan.changed),
    ...unsentFields.steps.keepNotices(userId, caseId, noticesOf({ ...plan, deleted: [] })),
  ]);
  await updateCaseUsages(userId, caseId);
}
