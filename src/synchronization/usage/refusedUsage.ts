/** Finds the changes to used units that the server refuses, because the company has locked the usage of the case. */
import type { Session } from '../../database/session/currentSession.ts';
import { changedChoices, isOwn, pickChoices } from '../../database/usage/unitChanges.ts';
import type { UsageRow } from '../../database/usage/usageReads.ts';
import type { CaseReply } from '../case/caseReply.ts';
import type { ChangedUnit } from './nameUnits.ts';
import { compareUsage } from './takeOverUsage.ts';

interface RefusedUsage {
  /**
   * New units that are missing on the server, or may be missing: another user may have recorded the server's line with
   * the same kit item.
   */
  readonly missing: readonly UsageRow[];
  /** Units that the user has changed or removed, but that are unchanged on the server. */
  readonly changes: readonly ChangedUnit[];
}

/** Leaves out changes that have arrived with an earlier, unanswered upload. */
export async function findRefusedUsage(
  session: Session,
  caseId: number,
  reply: CaseReply,
): Promise<RefusedUsage> {
  const { lines, units, plan } = await compareUsage(session, caseId, reply, false);
  const present = new Map(plan.changed.map((unit) => [unit.id, unit as UsageRow]));
  const staying = new Set(plan.staying.map(({ id }) => id));
  const known = [...present.values()].filter((unit) => unit.serverValues !== null);
  return {
    missing: units.filter((unit) => isOwn(unit) && (!present.has(unit.id) || plan.usedTwice.includes(unit))),
    changes: [
      ...known.flatMap((unit) => {
        const choices = changedChoices(unit);
        return choices.length > 0 ? { unit, chosen: pickChoices(unit, choices) } : [];
      }),
      ...lines.filter(({ id }) => !staying.has(id)).map((unit) => ({ unit })),
    ],
  };
}
