/** Finds out which used units were taken from the kits of their case. */
import type { KitItem, KitItemKeys } from '../../database/case/KitItems.ts';
import type { KitLink } from '../../database/usage/usage.ts';
import type { UsageLine, UsageRow } from '../../database/usage/usageReads.ts';

type Unit = Pick<UsageRow, 'id' | 'catalog' | 'lotCode' | 'rfid' | 'kitItemId'>;

const capitals = (text: string | null) => (text ?? '').toUpperCase();

/** What may stand on the label of a number: labels leave out its dashes, never the other way round. */
const labelsOf = (ofItem: string | null) => new Set([capitals(ofItem), capitals(ofItem).replaceAll('-', '')]);

function isSameLot(entered: string | null, ofItem: string | null): boolean {
  return labelsOf(ofItem).has(capitals(entered)) || (!entered && capitals(ofItem) === 'NO_LOTCODE');
}

function byLabel(items: readonly KitItemKeys[]): Map<string, KitItemKeys[]> {
  const found = new Map<string, KitItemKeys[]>();
  for (const item of items) {
    for (const text of labelsOf(item.catNum)) {
      const alike = found.get(text) ?? [];
      alike.push(item);
      found.set(text, alike);
    }
  }
  return found;
}

/**
 * A tag is one physical item, so it decides alone. Of the units without one, the first takes an item of its number and
 * lot that no other unit has.
 */
export function findKitLinks(units: readonly Unit[], items: readonly KitItemKeys[]): KitLink[] {
  const taken = new Set(units.map(({ kitItemId }) => Number(kitItemId)));
  const ofTag = new Map(items.map((item) => [item.rfid, item]));
  const ofNumber = byLabel(items);
  return units.flatMap(({ id, catalog, lotCode, rfid, kitItemId }) => {
    let item: KitItemKeys | undefined;
    if (rfid) item = ofTag.get(rfid);
    else if (kitItemId === '' || kitItemId === 0) {
      const alike = ofNumber.get(capitals(catalog));
      item = alike?.find((one) => !taken.has(one.id) && isSameLot(lotCode, one.lotCode));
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
