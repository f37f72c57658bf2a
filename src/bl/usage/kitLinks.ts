/** Finds out which used units were taken from the kits of their case. */
import type { KitItem } from '../../database/case/KitItems.ts';
import type { KitLink } from '../../database/usage/usage.ts';
import type { UsageLine, UsageRow } from '../../database/usage/usageReads.ts';

type Unit = Pick<UsageRow, 'id' | 'catalog' | 'lotCode' | 'rfid' | 'kitItemId'>;
type Item = Pick<KitItem, 'id' | 'catNum' | 'lotCode' | 'rfid'>;

/** Labels leave out the dashes of a number, never the other way round. */
function isSameNumber(entered: string | null, ofItem: string | null): boolean {
  const [text, number] = [(entered ?? '').toUpperCase(), (ofItem ?? '').toUpperCase()];
  return text === number || text === number.replaceAll('-', '');
}

function isSameLot(entered: string | null, ofItem: string | null): boolean {
  return isSameNumber(entered, ofItem) || (!entered && (ofItem ?? '').toUpperCase() === 'NO_LOTCODE');
}

/**
 * A tag is one physical item, so it decides alone. Of the units without one, the first takes an item of its number and
 * lot that no other unit has.
 */
export function findKitLinks(units: readonly Unit[], items: readonly Item[]): KitLink[] {
  const taken = new Set(units.map(({ kitItemId }) => Number(kitItemId)));
  return units.flatMap(({ id, catalog, lotCode, rfid, kitItemId }) => {
    let item: Item | undefined;
    if (rfid) item = items.findLast((one) => one.rfid === rfid);
    else if (kitItemId === '' || kitItemId === 0) {
      item = items.find(
        (one) => !taken.has(one.id) && isSameNumber(catalog, one.catNum) && isSameLot(lotCode, one.lotCode),
      );
      if (item) taken.add(item.id);
    }
    return item ? [{ id, kitItemId: item.id }] : [];
  });
}

/** The kit items that no line of the case uses yet. */
export function getAvailableAssignedItems<I extends Pick<KitItem, 'id'>>(
  assignedInventoryItems: readonly I[],
  selectedInventoryItems: readonly Pick<UsageLine, 'kitItemId'>[],
): I[] {
  const used = new Set(selectedInventoryItems.map(({ kitItemId }) => Number(kitItemId)));
  return assignedInventoryItems.filter(({ id }) => !used.has(id));
}
