/**
 * Finds units that two users have recorded: they have the same RFID tag or the same kit item. But the same kit item can
 * be a coincidence: if a kit contains several equal items, each device chooses one of them by itself. See
 * `kitLinks.ts`.
 */
import { isSameRFID } from '../../core/text.ts';
import type { DownloadedUsage, KitLink } from '../../database/usage/usage.ts';
import type { UsageRow } from '../../database/usage/usageReads.ts';
import type { KitItemsInUse } from './mergedKitItems.ts';

/** A line of the server that gets another kit item. */
export type MovedLine = readonly [line: DownloadedUsage, kitItemId: number];

interface Double {
  /** The line that is the same physical item. Undefined if there is none. */
  readonly line?: DownloadedUsage;
  /** True if the line and the unit have the same RFID tag. Without a tag, they can be two equal items. */
  readonly isCertain?: boolean;
  /** A new kit item for the unit. Set if a line has the unit's kit item, and another equal kit item is free. */
  readonly link?: KitLink;
  /** A new kit item for the line. Set instead of `link` if the unit has a tag: then the unit keeps its kit item. */
  readonly moved?: MovedLine;
}

/**
 * Finds the line that is the same physical item as the unit. If the unit and a line have the same kit item, but another
 * equal kit item is free, they count as two physical items: one of them gets the free kit item.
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
