/**
 * Finds physical items that two users have recorded: their units have the same RFID tag or the same kit item. But the
 * same kit item can be a coincidence: if a kit contains several equal items, each device chooses one of them by itself.
 */
import { isSameRFID } from '../../core/text.ts';
import type { DownloadedUsage, KitLink } from '../../database/usage/usage.ts';
import type { UsageRow } from '../../database/usage/usageReads.ts';
import type { KitItemsInUse } from './mergedKitItems.ts';

export type MovedLine = readonly [line: DownloadedUsage, kitItemId: number];

interface Double {
  readonly line?: DownloadedUsage;
  /** True if the line and the unit have the same RFID tag. Without a tag, the line can be a different physical item. */
  readonly isCertain?: boolean;
  /** A free kit item for the unit. Set if a line has the unit's kit item. */
  readonly link?: KitLink;
  /**
   * A free kit item for the line. Set instead of `link` if the unit has an RFID tag. Such a unit keeps its kit item.
   */
  readonly moved?: MovedLine;
}

/**
 * Finds the line that stands for the same physical item as the unit. If a line has the unit's kit item, but an equal
 * kit item is free, the line counts as a different physical item. Then the line or the unit gets the free kit item.
 */
export function findDouble(
  { id, rfid, kitItemId }: UsageRow,
  lines: readonly DownloadedUsage[],
  { all, takeFree }: KitItemsInUse,
): Double {
  const tagged = lines.find((line) => rfid && line.rfid && isSameRFID(String(line.rfid), rfid));
  if (tagged) return { line: tagged, isCertain: true };
  const line = lines.find((one) => Number(kitItemId) && Number(one.kitItemId) === Number(kitItemId));
  if (!line) return {};
  const own = all.find((item) => item.id === Number(kitItemId));
  const free = own && !(rfid && line.rfid) ? takeFree(own.catNum, own.lotCode) : undefined;
  if (!free) return { line };
  return rfid ? { moved: [line, free.id] } : { link: { id, kitItemId: free.id } };
}
