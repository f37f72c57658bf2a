/**
 * Plans how to merge the usage of a case with the server's, if somebody else has changed the usage, or if an upload got
 * no answer. `takeOverUsage.ts` stores the result.
 */
import type { KitItemKeys } from '../../database/case/KitItems.ts';
import { itemOf } from '../../database/usage/alikeUnits.ts';
import { isOwn, isUnanswered } from '../../database/usage/unitChanges.ts';
import type { DownloadedUsage, KitLink, ReplacedUnit } from '../../database/usage/usage.ts';
import type { UsageRow } from '../../database/usage/usageReads.ts';
import { findKitItemsInUse } from './mergedKitItems.ts';
import { findUnanswered } from './unansweredUsage.ts';
import { findLines } from './unitLines.ts';
import { planUnit, type ServerLines } from './unitPlan.ts';

interface UsageParts {
  /** The usage on the server. */
  readonly lines: readonly DownloadedUsage[];
  /** The usage on this device. */
  readonly units: readonly UsageRow[];
  /** Units that the user has removed, but the server may still have. */
  readonly removed: readonly UsageRow[];
  readonly kitItems: readonly KitItemKeys[];
  /** True if the last change on the server came from somebody else. See `findUnanswered`. */
  readonly isOvertaken: boolean | undefined;
}

/** The server's price or note of a unit, if the user has entered another one. */
export interface ContestedValue {
  readonly unit: UsageRow;
  readonly value: string;
}

export interface UsagePlan {
  /** The lines that replace the accepted units on this device. */
  readonly staying: readonly DownloadedUsage[];
  /** Merged units: the user has entered or changed them, and the server has them, too. */
  readonly changed: readonly ReplacedUnit[];
  /** Units that the user has changed, but somebody else has deleted. */
  readonly deleted: readonly UsageRow[];
  /** Removed units for which the server has an equal line with a new id. That line may be the removed unit. */
  readonly stillThere: readonly UsageRow[];
  /** Units whose upload got no answer. The server has similar lines, but these may be a colleague's units. */
  readonly doubtful: readonly UsageRow[];
  /** Items that both the user and somebody else have recorded. `count`: the number of units that the case has now. */
  readonly alike: readonly { readonly unit: UsageRow; readonly count: number }[];
  /** Units that have the same kit item as a colleague's unit. The two are counted as one unit, but may be two. */
  readonly usedTwice: readonly UsageRow[];
  /** Units whose new price is not used, because a cap in the contract has set another price on the server. */
  readonly capped: readonly UsageRow[];
  /** Values of the server that the user's values replace. */
  readonly replaced: readonly ContestedValue[];
  /** Values of the server that are kept, because somebody has entered them after the user's values had arrived. */
  readonly kept: readonly ContestedValue[];
  /** Units that were sent, but have not arrived. */
  readonly neverThere: readonly UsageRow[];
  /** The server's ids of removed units, if this device did not know them before. */
  readonly learned: readonly Pick<UsageRow, 'id' | 'usageItemId'>[];
  /** Removed units that had not arrived, so the server has nothing to remove. */
  readonly neverRemoved: readonly UsageRow[];
  /** New kit items of units whose former kit item belongs to another unit. */
  readonly links: readonly KitLink[];
}

/** True if number and lot are the same, unless both have an RFID tag: two tags belong to two physical items. */
const isAlike = (line: DownloadedUsage, unit: UsageRow): boolean =>
  itemOf(line) === itemOf(unit) && !(line.rfid && unit.rfid);

const isUnsent = ({ committedToServer }: UsageRow): boolean => committedToServer !== 1;

/** Finds the lines of units that were changed, or whose ids are not known. `doubtful`: see `findUnanswered`. */
function findOnServer({ lines, units, removed, isOvertaken }: UsageParts) {
  const all = [...units, ...removed];
  const changed = units.filter((unit) => isUnsent(unit) && !isOwn(unit));
  const withoutId = all.filter((unit) => !unit.usageItemId && !isOwn(unit) && !changed.includes(unit));
  const accepted = findLines(lines, all, [...changed, ...withoutId]);
  const { found, doubtful } = findUnanswered(lines, units, removed, accepted, isOvertaken);
  return { found: new Map([...accepted, ...found]), doubtful };
}

/** Returns the lines without those of removed units. `found`: the lines of units whose ids were not known. */
function findStayingLines(
  { lines, units, removed }: UsageParts,
  found: ReadonlyMap<UsageRow, DownloadedUsage>,
): ServerLines {
  const removedIds = new Set(removed.map((unit) => Number(unit.usageItemId || found.get(unit)?.id)));
  const all = lines.filter(({ id }) => !removedIds.has(Number(id)));
  const ids = [...units, ...removed].map(({ usageItemId }) => usageItemId);
  const knownIds = new Set([...ids, ...[...found.values()].map(({ id }) => id)].map(Number));
  const isKnown = ({ id }: DownloadedUsage) => knownIds.has(Number(id));
  return { all, known: all.filter(isKnown), foreign: all.filter((line) => !isKnown(line)) };
}

/** Returns the added items that other users have recorded as well, and how many units the case has of each. */
function countAlike(added: readonly UsageRow[], { all, foreign }: ServerLines): UsagePlan['alike'] {
  const alike = added.filter((unit) => foreign.some((line) => isAlike(line, unit)));
  const items = [...all, ...added].map(itemOf);
  return [...new Map(alike.map((unit) => [itemOf(unit), unit]))].map(([item, unit]) => ({
    unit,
    count: items.filter((one) => one === item).length,
  }));
}

export function planUsage(parts: UsageParts): UsagePlan {
  const { lines, units, removed } = parts;
  const { found, doubtful } = findOnServer(parts);
  const staying = findStayingLines(parts, found);
  const unsent = units.filter(isUnsent);
  const kitItems = findKitItemsInUse(parts.kitItems, staying.all, unsent);
  const plans = unsent.map((unit) => planUnit(unit, found.get(unit), staying, kitItems));

  const usedTwice = plans.flatMap((plan) => plan.usedTwice ?? []);
  const moved = new Map(plans.flatMap((plan) => plan.moved ?? []));
  const itemsInDoubt = new Set(doubtful.map(itemOf));
  const added = plans.flatMap((plan) => plan.added ?? []).filter((unit) => !itemsInDoubt.has(itemOf(unit)));
  const ids = new Set(lines.map(({ id }) => Number(id)));
  const isGone = ({ usageItemId }: UsageRow) => usageItemId && !ids.has(Number(usageItemId));
  const hasNotArrived = (unit: UsageRow) => isUnanswered(unit) && !found.has(unit);
  return {
    staying: staying.all.map((line) => ({ ...line, kitItemId: moved.get(line) ?? line.kitItemId })),
    changed: plans.flatMap((plan) => plan.changed ?? []),
    deleted: plans.flatMap((plan) => plan.deleted ?? []),
    stillThere: [...findLines(staying.foreign, [], removed.filter(isGone)).keys()],
    doubtful: doubtful.filter((unit) => !usedTwice.includes(unit)),
    alike: countAlike(added, staying),
    usedTwice,
    capped: plans.flatMap((plan) => plan.capped ?? []),
    replaced: plans.flatMap((plan) => plan.replaced ?? []),
    kept: plans.flatMap((plan) => plan.kept ?? []),
    neverThere: units.filter(hasNotArrived),
    learned: removed.flatMap((unit) => {
      const line = found.get(unit);
      return line ? { id: unit.id, usageItemId: Number(line.id) } : [];
    }),
    neverRemoved: removed.filter(hasNotArrived),
    links: plans.flatMap((plan) => plan.links ?? []),
  };
}
