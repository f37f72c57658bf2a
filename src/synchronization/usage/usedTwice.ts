/**
 * Finds units that were entered here while somebody else has recorded the same thing: a unit with the same tag, or of the same
 * kit item. But each device chooses for itself which of several kit items alike a unit gets; see `kitLinks`.
 */
import { isSameRFID } from '../../core/text.ts';
import type { KitItemKeys } from '../../database/case/KitItems.ts';
import type { freeItems } from '../../database/usage/kitLinks.ts';
import type { DownloadedUsage, KitLink } from '../../database/usage/usage.ts';
import type { UsageRow } from '../../database/usage/usageReads.ts';

type Line = Pick<DownloadedUsage, 'rfid' | 'kitItemId'>;
type Unit = Pick<UsageRow, 'id' | 'rfid' | 'kitItemId'>;

interface Double<L> {
  /** The server's line that is the same thing. */
  readonly line?: L;
  /** A tag proves that both are the same thing. A kit item does not: each device has found it by number and lot. */
  readonly isCertain?: boolean;
  /** The unit takes a kit item that is alike and still free. */
  readonly link?: KitLink;
  /** The server's line takes the free kit item, since the unit has the tag of the one that both had. */
  readonly moved?: { readonly line: L; readonly kitItemId: number };
}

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
