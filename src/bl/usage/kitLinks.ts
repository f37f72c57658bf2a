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
 * lot that no other unit has. One that holds the item of a tag, as it came first, moves to an item alike that is free.
 */
export function findKitLinks(units: readonly Unit[], items: readonly KitItemKeys[]): KitLink[] {
  const ofTag = new Map(items.map((item) => [item.rfid, item]));
  const byTag = new Map(units.map(({ id, rfid }) => [id, rfid ? ofTag.get(rfid) : undefined]));
  const tagged = new Map([...byTag.values()].map((item) => [item?.id, item]));
  const taken = new Set([...units.map(({ kitItemId }) => Number(kitItemId)), ...tagged.keys()]);
  const ofNumber = byLabel(items);
  return units.flatMap(({ id, catalog, lotCode, rfid, kitItemId }) => {
    let item = byTag.get(id);
    if (!rfid) {
      const held = Number(kitItemId) ? tagged.get(Number(kitItemId)) : undefined;
      const [number, lot] = held ? [held.catNum, held.lotCode] : [catalog, lotCode];
      const alike = held || kitItemId === '' || kitItemId === 0 ? ofNumber.get(capitals(number)) : undefined;
      item = alike?.find((one) => !taken.has(one.id) && isSameLot(lot, one.lotCode));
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
