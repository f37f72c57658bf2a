/**
 * What its user has made of the usage of a case since it was copied, unit by unit, and how that is taken back. Meanwhile
 * a save or a sync may have sent some of it, and a download brought the rest anew.
 */
import type { Id } from '../../core/id.ts';
import type { Steps } from '../steps.ts';
import { isSameItem, takeMostAlike } from './alikeUnits.ts';
import { changeUsage, type UsageParts } from './changeUsage.ts';
import { type RemovedUnit, removedUsage } from './removedUsage.ts';
import type { CopiedUnit } from './unchangedUsage.ts';
import { choicesSince, layChanges } from './unitChanges.ts';
import { type ReplacedUnit, usage } from './usage.ts';
import type { UsageRow } from './usageReads.ts';

interface ChangedUnit {
  readonly unit: UsageRow;
  readonly before: CopiedUnit;
}

export interface UnsavedUsage {
  readonly added: readonly UsageRow[];
  readonly changed: readonly ChangedUnit[];
  /** As they were. */
  readonly removed: readonly UsageRow[];
  /** By these the server would lose them. */
  readonly removals: readonly RemovedUnit[];
}

const notOnServer = {
  usageItemId: null,
  committedToServer: 0,
  serverValues: null,
  sentValues: null,
} as const;

const isUnsent = ({ usageItemId, committedToServer }: UsageRow) =>
  usageItemId === null && committedToServer !== 1;

export function findUnsaved({ units, removed, copies }: UsageParts): UnsavedUsage {
  const free = [...copies];
  const rows = new Set<number | null>(units.map(({ id }) => id));
  const before = new Map<UsageRow, CopiedUnit>();
  const find = (wanted: readonly UsageRow[], isCopy: (copy: CopiedUnit, unit: UsageRow) => boolean) => {
    for (const unit of wanted) {
      const copy = before.has(unit) ? undefined : takeMostAlike(free, (one) => isCopy(one, unit), unit);
      if (copy) before.set(unit, copy);
    }
  };
  const removals = removed.filter(({ isStored }) => !isStored);
  find(units, ({ unitId }, { id }) => unitId === id);
  // A download gives a unit another row, and perhaps the id that the server had not told yet.
  const known = [...units.filter(({ usageItemId }) => usageItemId), ...removals];
  find(known, ({ usageItemId }, unit) => Boolean(usageItemId) && usageItemId === unit.usageItemId);
  find(
    known,
    (copy, unit) => !copy.usageItemId && !isUnsent(copy) && !rows.has(copy.unitId) && isSameItem(copy, unit),
  );
  return {
    // Also those that went along with a slow save. What a download has brought has its id.
    added: units.filter((unit) => !unit.usageItemId && !before.has(unit)),
    changed: units.flatMap((unit) => {
      const copy = before.get(unit);
      const isChanged = copy && unit.committedToServer !== 1 && choicesSince(copy, unit).length > 0;
      return isChanged ? { unit, before: copy } : [];
    }),
    removed: [
      ...removals.map((removal) => {
        const unit = before.get(removal) ?? removal;
        return removal.usageItemId === null ? { ...unit, ...notOnServer } : unit;
      }),
      // What the server never had has left no removal. A copy of an earlier version does not name its unit.
      ...free.filter(({ unitId, usageItemId }) => unitId !== null && usageItemId === null),
    ],
    removals,
  };
}

/** The unit as it was, but for what the server has changed in it since. */
function takeBack({ unit, before }: ChangedUnit): ReplacedUnit {
  const { id, serverValues } = unit;
  const { committedToServer, usageTypeId } = before;
  if (serverValues === null) return { ...unit, ...before, id };
  const isSameLink = Number(unit.kitItemId) === Number(before.kitItemId);
  return {
    ...unit,
    ...layChanges({ ...unit, ...JSON.parse(serverValues) }, before),
    ...(isSameLink && { usageTypeId }),
    id,
    committedToServer,
  };
}

/** What was added stays. */
export const takeBackSteps = ({ changed, removed, removals }: UnsavedUsage): Steps => [
  ...usage.steps.replaceUnits(changed.map(takeBack)),
  ...usage.steps.insertAgain(removed),
  ...removedUsage.steps.removeAccepted(removals),
];

const isAnyUnsaved = (unsaved: UnsavedUsage): boolean =>
  Object.values(unsaved).some((units) => units.length > 0);

export async function hasUnsavedChanges(customer: string, userId: Id, caseId: Id): Promise<boolean> {
  let isAny = false;
  await changeUsage(customer, userId, caseId, (parts) => {
    isAny = isAnyUnsaved(findUnsaved(parts));
    return [];
  });
  return isAny;
}
