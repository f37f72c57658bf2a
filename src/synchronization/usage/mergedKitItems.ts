/** Decides which kit item a used unit has after a merge with the server's usage. Two units never share a kit item. */
import type { KitItemKeys } from '../../database/case/KitItems.ts';
import { itemOf } from '../../database/usage/alikeUnits.ts';
import { freeItems } from '../../database/usage/kitLinks.ts';
import { isOwn } from '../../database/usage/unitChanges.ts';
import type { DownloadedUsage } from '../../database/usage/usage.ts';
import type { UsageRow } from '../../database/usage/usageReads.ts';

export interface KitItemsInUse {
  readonly all: readonly KitItemKeys[];
  /** The usage lines on the server, by the ids of their kit items. */
  readonly holders: ReadonlyMap<number, DownloadedUsage>;
  /** Reserves and returns a free kit item with this catalog number and lot, if there is one. */
  readonly takeFree: ReturnType<typeof freeItems>;
}

export function findKitItemsInUse(
  all: readonly KitItemKeys[],
  lines: readonly DownloadedUsage[],
  units: readonly UsageRow[],
): KitItemsInUse {
  const taken = new Set([...lines, ...units].map(({ kitItemId }) => Number(kitItemId)));
  return {
    all,
    holders: new Map(lines.map((line) => [Number(line.kitItemId), line])),
    takeFree: freeItems(all, taken),
  };
}

/**
 * Returns the kit item of a unit that was merged with its line on the server. The unit keeps its own kit item, unless
 * another line has the same kit item. An empty object means that the unit gets the kit item of `line`.
 */
export function mergedKitItem(
  unit: UsageRow,
  line: DownloadedUsage,
  { holders, takeFree }: KitItemsInUse,
): Partial<UsageRow> {
  // An accepted unit and its line contain different items only if the office has corrected the line. So use the kit
  // item of the line.
  if (!isOwn(unit) && itemOf(unit) !== itemOf(line)) return {};
  const { rfid, catalog, lotCode, kitItemId, usageTypeId } = unit;
  const holder = Number(kitItemId) ? holders.get(Number(kitItemId)) : undefined;
  const isHeld = holder && holder !== line && !(rfid && isOwn(unit));
  if (Number(kitItemId) && !isHeld) return { kitItemId, usageTypeId };
  if (Number(line.kitItemId)) return {};
  if (!isHeld) return { kitItemId, usageTypeId };
  const free = rfid ? undefined : takeFree(catalog, lotCode);
  return { kitItemId: free?.id ?? '', usageTypeId: free ? 1 : 0 };
}
