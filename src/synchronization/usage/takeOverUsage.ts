/** Brings the usage of a case together with what somebody else has made of it on the server meanwhile. */
import { caseDetailFull } from '../../database/case/caseDetailFull.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import { KitItems } from '../../database/case/KitItems.ts';
import type { Session } from '../../database/session/currentSession.ts';
import type { Steps } from '../../database/steps.ts';
import { changeUsage } from '../../database/usage/changeUsage.ts';
import { removedUsage } from '../../database/usage/removedUsage.ts';
import { usage } from '../../database/usage/usage.ts';
import { requestCase } from '../case/requestCase.ts';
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

/**
 * The server's lines take the places of those that it had accepted; what was entered or changed here since stays.
 * `isOvertaken`: see `findUnanswered`.
 */
export async function takeOverUsage(
  session: Session,
  caseId: number,
  isOvertaken: boolean | undefined,
): Promise<UsagePlan> {
  const { customer, userId } = session;
  const reply = await requestCase(session, caseId);
  const { assignedInventoryItems, usageTimestamp } = reply.caseServiceEntityWS;
  const { rows: lines } = mapUsage(reply.caseUsageFull, assignedInventoryItems);
  const kitItems = await KitItems.selectByCaseId(userId, caseId);
  let plan: UsagePlan | undefined;
  await changeUsage(customer, userId, caseId, ({ units, removed }) => {
    plan = planUsage({ lines, units, removed, kitItems, isOvertaken });
    return [
      ...usage.steps.setSent(plan.neverThere, null),
      ...removedUsage.steps.setServerIds(plan.learned),
      ...usage.steps.linkToKits(plan.links),
      ...usage.steps.removeByIds(plan.deleted.map(({ id }) => id)),
      ...usage.steps.replaceCommitted(userId, caseId, plan.staying, plan.changed),
      ...storeTimestamp(userId, caseId, usageTimestamp),
    ];
  });
  return plan as UsagePlan;
}
