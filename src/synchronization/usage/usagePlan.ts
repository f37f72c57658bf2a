/**
 * Decides what becomes of a case's usage when this device and the server have different units: somebody else has changed
 * those on the server, or an answer was lost. This file decides only; `takeOverUsage` reads and stores.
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
  /** The usage that the server has. */
  readonly lines: readonly DownloadedUsage[];
  readonly units: readonly UsageRow[];
  readonly removed: readonly UsageRow[];
  /** The items of the case's kits. */
  readonly kitItems: readonly KitItemKeys[];
  /** See `findUnanswered`. */
  readonly isOvertaken: boolean | undefined;
}

/** A price or a note that two have changed, as the server has it. */
export interface ContestedValue {
  readonly unit: UsageRow;
  readonly value: string;
}

export interface UsagePlan {
  /** The server's lines that the device takes over. */
  readonly staying: readonly DownloadedUsage[];
  /** Units that were entered or changed here and that the server has: what they are from now on, in the place of its lines. */
  readonly changed: readonly ReplacedUnit[];
  /** Units that were changed here, and that somebody else has deleted on the server. */
  readonly deleted: readonly UsageRow[];
  /** Units that were removed here, while the server has a new one alike: nobody knows whether it is the same. */
  readonly stillThere: readonly UsageRow[];
  /** Units that were sent without an answer, while the server has some alike that may be a colleague's. */
  readonly doubtful: readonly UsageRow[];
  /** Items that were entered here while others of the same number and lot came to the server, with how many there are now. */
  readonly alike: readonly { readonly unit: UsageRow; readonly count: number }[];
  /** Units of which a colleague has recorded the same kit item, or another one of its number and lot. Both count as one. */
  readonly usedTwice: readonly UsageRow[];
  /** Units whose price was changed here, while a cap has set it on the server. */
  readonly capped: readonly UsageRow[];
  /** Values of the server that give way to the user's. */
  readonly replaced: readonly ContestedValue[];
  /** Values of the server that stay: somebody has entered them after the user's had arrived. */
  readonly kept: readonly ContestedValue[];
  /** Units that were sent and have not arrived. */
  readonly neverThere: readonly UsageRow[];
  /** Removed units of which the id on the server is known only now. */
  readonly learned: readonly Pick<UsageRow, 'id' | 'usageItemId'>[];
  /** Removed units that were sent before and have not arrived: the server has nothing to remove. */
  readonly neverRemoved: readonly UsageRow[];
  /** Units that leave their kit item to a colleague's unit, and take another one alike. */
  readonly links: readonly KitLink[];
}

/** Two tags are two things. */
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
  // A line that came from this phone is never the same unit, but it may occupy the unit's kit item.
  const findHolder = doubleFinder(left.filter(isKnown), kitItems, takeFree);

  const links: KitLink[] = [];
  const changed: ReplacedUnit[] = [];
  const deleted: UsageRow[] = [];
  const usedTwice: UsageRow[] = [];
  /** Nobody else has these. */
  const added: UsageRow[] = [];
  const moved = new Map<DownloadedUsage, number>();
  const capped: UsageRow[] = [];
  const [replaced, kept]: [ContestedValue[], ContestedValue[]] = [[], []];
  const holders = new Map(left.map((line) => [Number(line.kitItemId), line]));
  /** Each device finds the kit items for itself. A unit keeps its own, unless another line has that by now. */
  function linkOf(unit: UsageRow, line: DownloadedUsage): Partial<UsageRow> {
    // The office has corrected which box it was.
    if (!isOwn(unit) && itemOf(unit) !== itemOf(line)) return {};
    const { rfid, catalog, lotCode, kitItemId, usageTypeId } = unit;
    const holder = Number(kitItemId) ? holders.get(Number(kitItemId)) : undefined;
    const isHeld = holder && holder !== line && !(rfid && isOwn(unit));
    if (!isHeld && (Number(kitItemId) || !Number(line.kitItemId))) return { kitItemId, usageTypeId };
    // The line's.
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
      // The kits have no more of them.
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
