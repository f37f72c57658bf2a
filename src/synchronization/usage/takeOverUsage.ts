/** Brings the usage of a case together with what somebody else has made of it on the server meanwhile. */
import { isSameId } from '../../core/id.ts';
import { caseDetailFull } from '../../database/case/caseDetailFull.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import { KitItems } from '../../database/case/KitItems.ts';
import type { Session } from '../../database/session/currentSession.ts';
import type { Steps } from '../../database/steps.ts';
import { changeUsage } from '../../database/usage/changeUsage.ts';
import { removedUsage } from '../../database/usage/removedUsage.ts';
import { asUsedTwice, isOwn, isUnanswered, layChanges } from '../../database/usage/unitChanges.ts';
import { type KitLink, usage } from '../../database/usage/usage.ts';
import type { UsageRow } from '../../database/usage/usageReads.ts';
import { requestCase } from '../case/requestCase.ts';
import { findUnanswered } from './unansweredUsage.ts';
import { findLines } from './unitLines.ts';
import { mapUsage } from './usageMapping.ts';
import { doubleFinder } from './usedTwice.ts';

export const storeTimestamp = (
  userId: Session['userId'],
  caseId: number,
  timestamp: string | null,
): Steps => [
  ...caseHeaders.steps.updateUsageTimestamp(userId, caseId, timestamp),
  ...caseDetailFull.steps.updateUsageTimestamp(userId, caseId, timestamp),
];

export interface TakenOver {
  /** They were changed here, and the server does not have them any more. */
  readonly deleted: readonly UsageRow[];
  /** Nobody knows whether the server had these, or the same from a colleague. */
  readonly doubtful: readonly UsageRow[];
}

/**
 * The server's lines take the places of those that it had accepted; what was entered or changed here since stays.
 * `isOvertaken`: see `findUnanswered`.
 */
export async function takeOverUsage(
  session: Session,
  caseId: number,
  isOvertaken: boolean,
): Promise<TakenOver> {
  const { customer, userId } = session;
  const reply = await requestCase(session, caseId);
  const { assignedInventoryItems, usageTimestamp } = reply.caseServiceEntityWS;
  const { rows: lines } = mapUsage(reply.caseUsageFull, assignedInventoryItems);
  const kitItems = await KitItems.selectByCaseId(userId, caseId);
  let deleted: UsageRow[] = [];
  let doubtful: readonly UsageRow[] = [];
  await changeUsage(customer, userId, caseId, (units, removed) => {
    const unsent = units.filter(({ committedToServer }) => committedToServer !== 1);
    const all = [...units, ...removed];
    const withoutId = removed.filter(({ usageItemId }) => !usageItemId);
    const isAccepted = (unit: UsageRow) => unit.committedToServer === 1 || !isOwn(unit);
    const accepted = findLines(lines, all, [...unsent, ...withoutId].filter(isAccepted));
    const unanswered = findUnanswered(lines, all, accepted, isOvertaken);
    const found = new Map([...accepted, ...unanswered.found]);
    const wasNeverThere = (unit: UsageRow) => isUnanswered(unit) && !found.has(unit);
    doubtful = unanswered.doubtful;
    const known = unsent.map((unit) => ({ unit, line: found.get(unit) }));
    const going = removed.map((unit) => unit.usageItemId || found.get(unit)?.id);
    const staying = lines.filter(({ id }) => !going.some((one) => isSameId(one, id)));
    const learned = removed
      .filter((unit) => found.has(unit) || isUnanswered(unit))
      .map((unit) => ({ id: unit.id, usageItemId: found.get(unit)?.id ?? null }));
    const ofOthers = staying.filter((line) => !known.some((one) => one.line === line));
    const findDouble = doubleFinder(ofOthers, unsent, kitItems);
    const links: KitLink[] = [];
    const own = known.map(({ unit, line }) => {
      if (line || !isOwn(unit)) return { unit, line };
      const double = findDouble(unit);
      if (double.link) links.push(double.link);
      return { unit: double.line ? asUsedTwice(unit) : unit, line: double.line };
    });
    deleted = own.flatMap(({ unit, line }) => (line || isOwn(unit) ? [] : unit));
    const changed = own.flatMap(({ unit, line }) =>
      line
        ? { ...unit, ...layChanges(line, unit), id: unit.id, usageItemId: line.id, committedToServer: 0 }
        : [],
    );
    return [
      ...usage.steps.setSent(units.filter(wasNeverThere), null),
      ...removedUsage.steps.setServerIds(learned),
      ...usage.steps.linkToKits(links),
      ...usage.steps.removeByIds(deleted.map(({ id }) => id)),
      ...usage.steps.replaceCommitted(userId, caseId, staying, changed),
      ...storeTimestamp(userId, caseId, usageTimestamp),
    ];
  });
  return { deleted, doubtful };
}
