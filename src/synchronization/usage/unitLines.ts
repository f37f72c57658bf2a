/** Finds the server's line for each used unit on this device. */
import { isSameId } from '../../core/id.ts';
import { isSameItem, itemOf } from '../../database/usage/alikeUnits.ts';
import { hasSameChoices } from '../../database/usage/unitChanges.ts';
import type { DownloadedUsage } from '../../database/usage/usage.ts';
import type { UsageRow } from '../../database/usage/usageReads.ts';

/** True if the line and the unit have the same catalog number and lot, and the same RFID tag if the unit has a tag. */
const canBeUnit = (line: DownloadedUsage, unit: UsageRow): boolean =>
  unit.rfid ? isSameItem(line, unit) : itemOf(line) === itemOf(unit);

/** True if the line and the unit have the same kit item, or if one of them has no kit item. */
function canBeSameKitItem(line: DownloadedUsage, unit: UsageRow): boolean {
  const [ofLine, ofUnit] = [Number(line.kitItemId), Number(unit.kitItemId)];
  return !ofLine || !ofUnit || ofLine === ofUnit;
}

/** True if both or neither have an RFID tag, and both or neither have a kit item. */
const isSameKind = (line: DownloadedUsage, unit: UsageRow): boolean =>
  !line.rfid === !unit.rfid && !Number(line.kitItemId) === !Number(unit.kitItemId);

/**
 * Returns the server's line for each unit in `sought`: the line with the unit's id, or else a line with the same item
 * that does not belong to a unit in `known`. The most similar pairs are matched first. For example, a line with an RFID
 * tag is assigned to the unit with this tag.
 */
export function findLines(
  lines: readonly DownloadedUsage[],
  known: readonly UsageRow[],
  sought: readonly UsageRow[],
) {
  const taken = new Set(known.map(({ usageItemId }) => Number(usageItemId)));
  const found = new Map<UsageRow, DownloadedUsage>();
  const find = (isLine: (line: DownloadedUsage, unit: UsageRow) => boolean) => {
    for (const unit of sought) {
      const line = found.has(unit) ? undefined : lines.find((one) => isLine(one, unit));
      if (!line) continue;
      found.set(unit, line);
      taken.add(Number(line.id));
    }
  };
  const isFree = (line: DownloadedUsage, unit: UsageRow) =>
    !taken.has(Number(line.id)) && canBeUnit(line, unit);
  const isAlike = (line: DownloadedUsage, unit: UsageRow) =>
    isFree(line, unit) && canBeSameKitItem(line, unit) && isSameKind(line, unit);
  find(({ id }, { usageItemId }) => isSameId(id, usageItemId));
  find((line, unit) => isAlike(line, unit) && hasSameChoices(line, unit));
  find(isAlike);
  // Accept a different kit item: the kit item of a unit without an RFID tag changes if a unit with a tag has the same
  // kit item.
  find((line, unit) => isFree(line, unit) && !unit.rfid && isSameKind(line, unit));
  find((line, unit) => isFree(line, unit) && canBeSameKitItem(line, unit));
  return found;
}
