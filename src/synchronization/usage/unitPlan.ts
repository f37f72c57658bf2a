/** Plans what happens to a single unit when the usage on this device is merged with the server's usage. */
import {
  asUsedTwice,
  type Choice,
  isOwn,
  judgeChoices,
  layChanges,
} from '../../database/usage/unitChanges.ts';
import type { DownloadedUsage } from '../../database/usage/usage.ts';
import type { UsageRow } from '../../database/usage/usageReads.ts';
import { type KitItemsInUse, mergedKitItem } from './mergedKitItems.ts';
import { wordsOf } from './nameUnits.ts';
import type { ContestedValue, UsagePlan } from './usagePlan.ts';
import { findDouble, type MovedLine } from './usedTwice.ts';

/** The usage lines on the server, without the lines of units that the user has removed. */
export interface ServerLines {
  readonly all: readonly DownloadedUsage[];
  /** Lines that this device has already sent or downloaded. */
  readonly known: readonly DownloadedUsage[];
  /** Lines that other users have added since the last download. */
  readonly foreign: readonly DownloadedUsage[];
}

export interface UnitPlan
  extends Partial<
    Pick<UsagePlan, 'changed' | 'deleted' | 'usedTwice' | 'capped' | 'replaced' | 'kept' | 'links'>
  > {
  /** Contains the unit if it is new, and nobody else has recorded the same physical item. */
  readonly added?: readonly UsageRow[];
  /** Lines on the server that have the same kit item as the unit, and get another kit item instead. */
  readonly moved?: readonly MovedLine[];
}

function mergeUnit(unit: UsageRow, line: DownloadedUsage, kitItems: KitItemsInUse): UnitPlan {
  const { own, contested, isCapped } = judgeChoices(line, unit);
  const valuesOf = (choices: readonly Choice[]): ContestedValue[] =>
    choices.flatMap((choice) => {
      const value = wordsOf(choice, line);
      return value ? { unit, value } : [];
    });
  const merged = {
    ...unit,
    ...layChanges(line, unit),
    ...mergedKitItem(unit, line, kitItems),
    id: unit.id,
    usageItemId: Number(line.id),
    committedToServer: 0,
  };
  return {
    changed: [merged],
    capped: isCapped ? [unit] : [],
    replaced: valuesOf(contested.filter((choice) => own.includes(choice))),
    kept: valuesOf(contested.filter((choice) => !own.includes(choice))),
  };
}

/**
 * Plans what happens to a unit that the server does not have. If another user has recorded the same physical item, the
 * unit is merged with that user's line. Otherwise the unit is added, with a kit item that no line uses.
 */
function planNewUnit(unit: UsageRow, { known, foreign }: ServerLines, kitItems: KitItemsInUse): UnitPlan {
  const double = findDouble(unit, foreign, kitItems);
  if (double.line) {
    const merged = mergeUnit(asUsedTwice(unit), double.line, kitItems);
    return { ...merged, usedTwice: double.isCertain ? [] : [unit] };
  }
  if (double.link) return { added: [unit], links: [double.link] };
  // The lines in `known` belong to other units of this device. If such a line has the same kit item as this unit, one
  // of the two gets a different kit item.
  const holder = findDouble(unit, known, kitItems);
  // If no equal kit item is free, a unit without an RFID tag loses its kit item.
  const link = holder.line && !unit.rfid ? { id: unit.id, kitItemId: '' as const } : holder.link;
  return {
    added: [unit],
    links: link ? [link] : [],
    moved: [double.moved, holder.moved].filter((moved) => moved !== undefined),
  };
}

/** Plans what happens to a unit that the user has entered or changed. `line`: the unit's line on the server, if any. */
export function planUnit(
  unit: UsageRow,
  line: DownloadedUsage | undefined,
  lines: ServerLines,
  kitItems: KitItemsInUse,
): UnitPlan {
  if (line) return mergeUnit(unit, line, kitItems);
  return isOwn(unit) ? planNewUnit(unit, lines, kitItems) : { deleted: [unit] };
}
