/** Brings the usage of a case together with what somebody else has made of it on the server meanwhile. */
import { caseDetailFull } from '../../database/case/caseDetailFull.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import { KitItems } from '../../database/case/KitItems.ts';
import { executeTransaction } from '../../database/commands.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import type { Session } from '../../database/session/currentSession.ts';
import type { Steps } from '../../database/steps.ts';
import { removedUsage } from '../../database/usage/removedUsage.ts';
import { usage } from '../../database/usage/usage.ts';
import type { CaseReply } from '../case/caseReply.ts';
import { requestCase } from '../case/requestCase.ts';
import type { SendingSession } from '../sendingSession.ts';
import { mapUsage } from './usageMapping.ts';
import { planUsage, type UsagePlan } from './usagePlan.ts';

export const storeTimestamp = (
  userId: Session['userId'],
  caseId: number,
  timestamp: string | null,
): Steps => [
  ...caseHeaders.steps.updateUsageTimestamp(userId, caseId, timestamp),
  ...caseDetailFull.steps.updateUsageTimestamp(userId, caseId, timestamp),
];

/** Compares the usage on this device with that of the server's case. `isOvertaken`: see `findUnanswered`. */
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

/**
 * The server's lines take the places of those that it had accepted; what was entered or changed here since stays. Without
 * `present` the server is asked what it has.
 */
export async function takeOverUsage(
  session: SendingSession,
  caseId: number,
  isOvertaken: boolean | undefined,
  present?: CaseReply,
): Promise<UsagePlan> {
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
  ]);
  return plan;
}
