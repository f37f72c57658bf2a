/** Which unit of this device is which line of the server's. */
import { isSameId } from '../../core/id.ts';
import { isSameRFID } from '../../core/text.ts';
import type { DownloadedUsage } from '../../database/usage/usage.ts';
import type { UsageRow } from '../../database/usage/usageReads.ts';
import { plain } from './usageMapping.ts';

/** Letter case does not count, nor in the lot. */
export const numberOf = ({ catalog }: Pick<DownloadedUsage, 'catalog'>): string =>
  plain(catalog).toUpperCase();

export const itemOf = (one: Pick<DownloadedUsage, 'catalog' | 'lotCode'>): string =>
  `${numberOf(one)}|${plain(one.lotCode).toUpperCase()}`;

/** Two tags are two things, however alike, and so are two kit items. */
function isSameItem(line: DownloadedUsage, unit: UsageRow): boolean {
  const [tag, kitItem] = [String(line.rfid ?? ''), Number(line.kitItemId)];
  return (
    itemOf(line) === itemOf(unit) &&
    (!tag || !unit.rfid || isSameRFID(tag, unit.rfid)) &&
    (!kitItem || !Number(unit.kitItemId) || kitItem === Number(unit.kitItemId))
  );
}

const isSameKind = (line: DownloadedUsage, unit: UsageRow): boolean =>
  !line.rfid === !unit.rfid && !Number(line.kitItemId) === !Number(unit.kitItemId);

/**
 * Finds the server's line of each unit. A line can have another id than this device knows, or one that nobody has told
 * it: then it is one with the same item that belongs to no other unit. A unit without a tag leaves the tagged one of its
 * lot to the unit that has the tag.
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
    !taken.has(Number(line.id)) && isSameItem(line, unit);
  find(({ id }, { usageItemId }) => isSameId(id, usageItemId));
  find((line, unit) => isFree(line, unit) && isSameKind(line, unit));
  find(isFree);
  return found;
}
