/**
 * What becomes of a case's usage on this device when the server has another one than it had thought. Nothing is read or
 * stored here: whoever holds all parts gets the whole outcome.
 */
import type { KitItemKeys } from '../../database/case/KitItems.ts';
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
  /** The server's. */
  readonly lines: readonly DownloadedUsage[];
  readonly units: readonly UsageRow[];
  readonly removed: readonly UsageRow[];
  /** Those of the case's kits. */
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
  /** The lines that are to be on the device. */
  readonly staying: readonly DownloadedUsage[];
  /** Units that were entered or changed here, as they are to be now, in the place of their lines. */
  readonly changed: readonly ReplacedUnit[];
  /** They were changed here, and the server does not have them any more. */
  readonly deleted: readonly UsageRow[];
  /** They were removed here, and somebody else has one alike by now: nobody knows whether it is the same. */
  readonly stillThere: readonly UsageRow[];
  /** Nobody knows whether the server had these, or the same from a colleague. */
  readonly doubtful: readonly UsageRow[];
  /** A colleague has recorded the same kit item, or another one of its number and lot. They count once. */
  readonly usedTwice: readonly UsageRow[];
  /** Their price was changed here, and a cap has set it meanwhile. */
  readonly capped: readonly UsageRow[];
  /** The user's value goes in the place of this one. */
  readonly replaced: readonly ContestedValue[];
  /** The server had taken the user's value, and has this one since. */
  readonly kept: readonly ContestedValue[];
  /** They were sent, and have not arrived. */
  readonly neverThere: readonly UsageRow[];
  /** Which lines the removals are for. */
  readonly learned: readonly Pick<UsageRow, 'id' | 'usageItemId'>[];
  /** They were sent, have not arrived, and were removed since. */
  readonly neverRemoved: readonly UsageRow[];
  /** Units that leave their kit item to a colleague's, and take one that is alike. */
  readonly links: readonly KitLink[];
}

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
  const moved = new Map<DownloadedUsage, number>();
  const capped: UsageRow[] = [];
  const [replaced, kept]: [ContestedValue[], ContestedValue[]] = [[], []];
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
      for (const other of [double, isNeeded ? findHolder(unit) : {}]) {
        if (other.link) links.push(other.link);
        if (other.moved) moved.set(other.moved.line, other.moved.kitItemId);
      }
      if (double.line) keep(asUsedTwice(unit), double.line);
      if (double.line && !double.isCertain) usedTwice.push(unit);
    }
  }
  return {
    staying: left.map((line) => ({ ...line, kitItemId: moved.get(line) ?? line.kitItemId })),
    changed,
    deleted,
    stillThere: [...findLines(foreign, [], gone).keys()],
    doubtful: unanswered.doubtful.filter((unit) => !usedTwice.includes(unit)),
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
