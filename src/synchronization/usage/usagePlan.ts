/**
 * Plans how to merge the usage of a case on this device with the usage on the server, if somebody else has changed the
 * usage or an upload got no answer. `takeOverUsage.ts` stores the result.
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
  /** Units that the user has removed, but that the server may still have. */
  readonly removed: readonly UsageRow[];
  readonly kitItems: readonly KitItemKeys[];
  /** True if the last change on the server came from somebody else. See `findUnanswered`. */
  readonly isOvertaken: boolean | undefined;
}

/** The price or the note that a unit has on the server, if the user has entered a different one. */
export interface ContestedValue {
  readonly unit: UsageRow;
  readonly value: string;
}

export interface UsagePlan {
  /** The current lines on the server, which replace the accepted units on this device. */
  readonly staying: readonly DownloadedUsage[];
  /** Units that the user has entered or changed, and that the server also has, with the merged values. */
  readonly changed: readonly ReplacedUnit[];
  /** Units that the user has changed, but that somebody else has deleted. */
  readonly deleted: readonly UsageRow[];
  /** Removed units that may still be on the server, because it has a line for the same item with a new id. */
  readonly stillThere: readonly UsageRow[];
  /** Units whose upload got no answer. Another user may have recorded the similar lines on the server. */
  readonly doubtful: readonly UsageRow[];
  /** Items that both the user and somebody else have recorded. `count`: how many units of the item the case has now. */
  readonly alike: readonly { readonly unit: UsageRow; readonly count: number }[];
  /** Units that are merged with another user's unit of the same kit item, although they may be two physical items. */
  readonly usedTwice: readonly UsageRow[];
  /** Units whose new price is not used, because a cap in the contract has set a different price. */
  readonly capped: readonly UsageRow[];
  /** Values on the server that are replaced by the user's values. */
  readonly replaced: readonly ContestedValue[];
  /** Values on the server that are kept. Somebody else has entered them after the user's values had arrived. */
  readonly kept: readonly ContestedValue[];
  /** Units that were sent, but that the server has not received. */
  readonly neverThere: readonly UsageRow[];
  /** Removed units whose ids on the server were not known before. */
  readonly learned: readonly Pick<UsageRow, 'id' | 'usageItemId'>[];
  /** Removed units that the server has never received. Their removal does not have to be sent. */
  readonly neverRemoved: readonly UsageRow[];
  /** New kit items for units whose previous kit item belongs to another unit. */
  readonly links: readonly KitLink[];
}

/**
 * True if the line and the unit have the same catalog number and lot. False if both have an RFID tag, because the tags
 * already identify the physical items.
 */
const isAlike = (line: DownloadedUsage, unit: UsageRow): boolean =>
  itemOf(line) === itemOf(unit) && !(line.rfid && unit.rfid);

const isUnsent = ({ committedToServer }: UsageRow): boolean => committedToServer !== 1;

/** Finds the server's lines for changed units, and for units whose server id is not known yet. */
function findOnServer({ lines, units, removed, isOvertaken }: UsageParts) {
  const all = [...units, ...removed];
  const changed = units.filter((unit) => isUnsent(unit) && !isOwn(unit));
  const withoutId = all.filter((unit) => !unit.usageItemId && !isOwn(unit) && !changed.includes(unit));
  const accepted = findLines(lines, all, [...changed, ...withoutId]);
  const { found, doubtful } = findUnanswered(lines, units, removed, accepted, isOvertaken);
  return { found: new Map([...accepted, ...found]), doubtful };
}

/** Returns the server's lines, except for those of removed units. */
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

/** Returns the items that both the user and other users have added. */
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
