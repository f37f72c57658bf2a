/**
 * Plans how to merge the usage of a case if this device and the server have different units. That happens if somebody
 * else has changed the usage on the server, or if an upload got no answer. `takeOverUsage.ts` stores the result.
 */
import type { KitItemKeys } from '../../database/case/KitItems.ts';
import { itemOf } from '../../database/usage/alikeUnits.ts';
import { freeItems } from '../../database/usage/kitLinks.ts';
import {
  asUsedTwice,
  isOwn,
  isUnanswered,
  judgeChoices,
  layChanges,
} from '../../database/usage/unitChanges.ts';
import type { DownloadedUsage, KitLink, ReplacedUnit } from '../../database/usage/usage.ts';
import type { UsageRow } from '../../database/usage/usageReads.ts';
import { wordsOf } from './nameUnits.ts';
import { findUnanswered } from './unansweredUsage.ts';
import { findLines } from './unitLines.ts';
import { doubleFinder } from './usedTwice.ts';

interface UsageParts {
  /** The usage lines that the server has. */
  readonly lines: readonly DownloadedUsage[];
  /** The units on this device. */
  readonly units: readonly UsageRow[];
  /** The units that the user has removed, and that the server may still have. */
  readonly removed: readonly UsageRow[];
  /** The items in the case's kits. */
  readonly kitItems: readonly KitItemKeys[];
  /** True if the last change on the server came from somebody else. See `findUnanswered`. */
  readonly isOvertaken: boolean | undefined;
}

/** The server's price or note of a unit, if both the user and somebody else have changed it. */
export interface ContestedValue {
  readonly unit: UsageRow;
  readonly value: string;
}

export interface UsagePlan {
  /** The server's lines that replace the accepted units on this device: all except the lines of removed units. */
  readonly staying: readonly DownloadedUsage[];
  /** The merged values of units that the user has entered or changed, if the server has these units, too. */
  readonly changed: readonly ReplacedUnit[];
  /** Units that the user has changed, but somebody else has deleted on the server. */
  readonly deleted: readonly UsageRow[];
  /** Units that the user has removed, but the server has an equal line with a new id, which may be the same unit. */
  readonly stillThere: readonly UsageRow[];
  /** Units that were sent without an answer. The server has equal ones, but these may be a colleague's. */
  readonly doubtful: readonly UsageRow[];
  /** Items that both the user and somebody else have recorded. `count`: how many units of the item the case has now. */
  readonly alike: readonly { readonly unit: UsageRow; readonly count: number }[];
  /** Units with the same kit item as a colleague's unit. Both count as one, although they may be two equal items. */
  readonly usedTwice: readonly UsageRow[];
  /** Units whose price the user has changed, while a cap in the hospital's contract has set it on the server. */
  readonly capped: readonly UsageRow[];
  /** Values of the server that are replaced with the user's values. */
  readonly replaced: readonly ContestedValue[];
  /** Values of the server that are kept, because somebody has entered them after the user's values had arrived. */
  readonly kept: readonly ContestedValue[];
  /** Units that were sent without an answer, and have not arrived. */
  readonly neverThere: readonly UsageRow[];
  /** The server's ids of removed units, if this device did not know the ids before. */
  readonly learned: readonly Pick<UsageRow, 'id' | 'usageItemId'>[];
  /** Removed units that were sent without an answer, and have not arrived. The server has nothing to remove. */
  readonly neverRemoved: readonly UsageRow[];
  /** New kit items for units whose former kit item belongs to another unit. */
  readonly links: readonly KitLink[];
}

/** True if number and lot are the same, and not both have an RFID tag. Two tags always belong to two physical items. */
const isAlike = (line: DownloadedUsage, unit: UsageRow): boolean =>
  itemOf(line) === itemOf(unit) && !(line.rfid && unit.rfid);

export function planUsage({ lines, units, removed, kitItems, isOvertaken }: UsageParts): UsagePlan {
  const all = [...units, ...removed];
  const unsent = units.filter(({ committedToServer }) => committedToServer !== 1);
  const sought = [...unsent, ...all.filter((unit) => !unit.usageItemId && !unsent.includes(unit))];
  const accepted = findLines(
    lines,
    all,
    sought.filter((unit) => !isOwn(unit)),
  );
  const unanswered = findUnanswered(lines, units, removed, accepted, isOvertaken);
  const found = new Map([...accepted, ...unanswered.found]);

  const idOf = (unit: UsageRow) => unit.usageItemId || found.get(unit)?.id;
  const going = new Set(removed.map((unit) => Number(idOf(unit))));
  const left = lines.filter(({ id }) => !going.has(Number(id)));
  const known = new Set(
    [...all.map(({ usageItemId }) => usageItemId), ...[...found.values()].map(({ id }) => id)].map(Number),
  );
  const takeFree = freeItems(
    kitItems,
    new Set([...left, ...unsent].map(({ kitItemId }) => Number(kitItemId))),
  );
  const isKnown = ({ id }: DownloadedUsage) => known.has(Number(id));
  const foreign = left.filter((line) => !isKnown(line));
  const ids = new Set(lines.map(({ id }) => Number(id)));
  const gone = removed.filter(({ usageItemId }) => usageItemId && !ids.has(Number(usageItemId)));
  const findDouble = doubleFinder(foreign, kitItems, takeFree);
  // A line that was sent from this device is never the same unit, but can have the same kit item.
  const findHolder = doubleFinder(left.filter(isKnown), kitItems, takeFree);

  const links: KitLink[] = [];
  const changed: ReplacedUnit[] = [];
  const deleted: UsageRow[] = [];
  const usedTwice: UsageRow[] = [];
  /** Units that only this device has. */
  const added: UsageRow[] = [];
  const moved = new Map<DownloadedUsage, number>();
  const capped: UsageRow[] = [];
  const [replaced, kept]: [ContestedValue[], ContestedValue[]] = [[], []];
  const holders = new Map(left.map((line) => [Number(line.kitItemId), line]));
  /** Returns the kit item of a merged unit. The unit keeps its kit item, unless another line of the server has it. */
  function linkOf(unit: UsageRow, line: DownloadedUsage): Partial<UsageRow> {
    // The office has corrected the catalog number or the lot, so the kit item of the server's line is correct.
    if (!isOwn(unit) && itemOf(unit) !== itemOf(line)) return {};
    const { rfid, catalog, lotCode, kitItemId, usageTypeId } = unit;
    const holder = Number(kitItemId) ? holders.get(Number(kitItemId)) : undefined;
    const isHeld = holder && holder !== line && !(rfid && isOwn(unit));
    if (!isHeld && (Number(kitItemId) || !Number(line.kitItemId))) return { kitItemId, usageTypeId };
    // Use the kit item of the server's line.
    if (Number(line.kitItemId)) return {};
    const item = rfid ? undefined : takeFree(catalog, lotCode);
    return { kitItemId: item?.id ?? '', usageTypeId: item ? 1 : 0 };
  }
  function keep(unit: UsageRow, line: DownloadedUsage): void {
    const { own, contested, isCapped } = judgeChoices(line, unit);
    if (isCapped) capped.push(unit);
    for (const choice of contested) {
      const value = wordsOf(choice, line);
      if (value) (own.includes(choice) ? replaced : kept).push({ unit, value });
    }
    changed.push({
      ...unit,
      ...layChanges(line, unit),
      ...linkOf(unit, line),
      id: unit.id,
      usageItemId: Number(line.id),
      committedToServer: 0,
    });
  }
  for (const unit of unsent) {
    const line = found.get(unit);
    if (line) keep(unit, line);
    else if (!isOwn(unit)) deleted.push(unit);
    else {
      const double = findDouble(unit);
      const isNeeded = !double.line && !double.link;
      const holder = isNeeded ? findHolder(unit) : {};
      // Clear the unit's kit item: another unit has it, and the kits contain no equal item that is free.
      if (holder.line && !unit.rfid) links.push({ id: unit.id, kitItemId: '' });
      for (const other of [double, holder]) {
        if (other.link) links.push(other.link);
        if (other.moved) moved.set(other.moved.line, other.moved.kitItemId);
      }
      if (double.line) {
        keep(asUsedTwice(unit), double.line);
        if (!double.isCertain) usedTwice.push(unit);
      } else added.push(unit);
    }
  }
  const inDoubt = new Set(unanswered.doubtful.map(itemOf));
  const alike = added.filter(
    (unit) => !inDoubt.has(itemOf(unit)) && foreign.some((line) => isAlike(line, unit)),
  );
  const items = [...left, ...added].map(itemOf);
  return {
    staying: left.map((line) => ({ ...line, kitItemId: moved.get(line) ?? line.kitItemId })),
    changed,
    deleted,
    stillThere: [...findLines(foreign, [], gone).keys()],
    doubtful: unanswered.doubtful.filter((unit) => !usedTwice.includes(unit)),
    alike: [...new Map(alike.map((unit) => [itemOf(unit), unit]))].map(([item, unit]) => ({
      unit,
      count: items.filter((one) => one === item).length,
    })),
    usedTwice,
    capped,
    replaced,
    kept,
    neverThere: units.filter((unit) => isUnanswered(unit) && !found.has(unit)),
    learned: removed
      .filter((unit) => found.has(unit))
      .map((unit) => ({ id: unit.id, usageItemId: Number(found.get(unit)?.id) })),
    neverRemoved: removed.filter((unit) => isUnanswered(unit) && !found.has(unit)),
    links,
  };
}
