/**
 * Finds units that two users have recorded, each on their own device. Such units have the same RFID tag or the same kit
 * item. But the same kit item can also be a coincidence: if a kit contains several equal items, each device chooses one
 * of them without knowing the choice of the other device. See `kitLinks.ts`.
 */
import { isSameRFID } from '../../core/text.ts';
import type { KitItemKeys } from '../../database/case/KitItems.ts';
import type { freeItems } from '../../database/usage/kitLinks.ts';
import type { DownloadedUsage, KitLink } from '../../database/usage/usage.ts';
import type { UsageRow } from '../../database/usage/usageReads.ts';

type Line = Pick<DownloadedUsage, 'rfid' | 'kitItemId'>;
type Unit = Pick<UsageRow, 'id' | 'rfid' | 'kitItemId'>;

interface Double<L> {
  /** The server's line that is the same physical item. Undefined if there is none. */
  readonly line?: L;
  /** True if the line and the unit have the same RFID tag. Without a tag, they can be two equal items. */
  readonly isCertain?: boolean;
  /** The unit's new kit item. Set if the kits contain an equal item that is free, so that both units can count. */
  readonly link?: KitLink;
  /** The line's new kit item. Set instead of `link` if the unit has an RFID tag: the tag decides which item it is. */
  readonly moved?: { readonly line: L; readonly kitItemId: number };
}

/**
 * Returns a function that searches `lines` for the physical item of a unit. If a line has the same kit item but not the
 * same tag, and the kits contain an equal item that is free, the function reserves the free item for one of the two.
 */
export function doubleFinder<L extends Line>(
  lines: readonly L[],
  kitItems: readonly KitItemKeys[],
  takeFree: ReturnType<typeof freeItems>,
) {
  return ({ id, rfid, kitItemId }: Unit): Double<L> => {
    const tagged = lines.find((line) => rfid && line.rfid && isSameRFID(String(line.rfid), rfid));
    if (tagged) return { line: tagged, isCertain: true };
    const line = lines.find((one) => Number(kitItemId) && Number(one.kitItemId) === Number(kitItemId));
    if (!line) return {};
    const own = kitItems.find((item) => item.id === Number(kitItemId));
    const free = own && !(rfid && line.rfid) ? takeFree(own.catNum, own.lotCode) : undefined;
    if (!free) return { line };
    return rfid ? { moved: { line, kitItemId: free.id } } : { link: { id, kitItemId: free.id } };
  };
}
