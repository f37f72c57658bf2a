/** Which unit of this device is which line of the server's. */
import { isSameId } from '../../core/id.ts';
import { isSameItem, itemOf } from '../../database/usage/alikeUnits.ts';
import { hasSameChoices } from '../../database/usage/unitChanges.ts';
import type { DownloadedUsage } from '../../database/usage/usage.ts';
import type { UsageRow } from '../../database/usage/usageReads.ts';

/** A unit is sent with its tag, so a line without the tag belongs to another unit, however alike. */
const isLineOf = (line: DownloadedUsage, unit: UsageRow): boolean =>
  unit.rfid ? isSameItem(line, unit) : itemOf(line) === itemOf(unit);

/** Two kit items are two things. */
function isSameKitItem(line: DownloadedUsage, unit: UsageRow): boolean {
  const [ofLine, ofUnit] = [Number(line.kitItemId), Number(unit.kitItemId)];
  return !ofLine || !ofUnit || ofLine === ofUnit;
}

const isSameKind = (line: DownloadedUsage, unit: UsageRow): boolean =>
  !line.rfid === !unit.rfid && !Number(line.kitItemId) === !Number(unit.kitItemId);

/**
 * Finds the server's line of each unit: by its id, and where this device does not know the present id, by the item, among the
 * lines that belong to no other unit. A line with a tag goes to the unit that has the tag, before others of the same lot.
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
    !taken.has(Number(line.id)) && isLineOf(line, unit);
  const isAlike = (line: DownloadedUsage, unit: UsageRow) =>
    isFree(line, unit) && isSameKitItem(line, unit) && isSameKind(line, unit);
  find(({ id }, { usageItemId }) => isSameId(id, usageItemId));
  find((line, unit) => isAlike(line, unit) && hasSameChoices(line, unit));
  find(isAlike);
  // A unit without a tag may have got another kit item alike, since a tagged unit has its former one.
  find((line, unit) => isFree(line, unit) && !unit.rfid && isSameKind(line, unit));
  find((line, unit) => isFree(line, unit) && isSameKitItem(line, unit));
  return found;
}
