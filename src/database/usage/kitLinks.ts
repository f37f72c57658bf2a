/**
 * Decides which used unit is which item of the case's kits. A unit with an RFID tag is the kit item with this tag. A
 * unit without a tag gets a free kit item with its catalog number and lot. If that kit item later turns out to belong
 * to a tagged unit, the unit without a tag gets another free kit item, or none.
 */
import type { Id } from '../../core/id.ts';
import { type KitItem, type KitItemKeys, KitItems } from '../case/KitItems.ts';
import { type KitLink, usage } from './usage.ts';
import type { UsageLine, UsageRow } from './usageReads.ts';

type Unit = Pick<UsageRow, 'id' | 'catalog' | 'lotCode' | 'rfid' | 'kitItemId'>;

const capitals = (text: string | null) => (text ?? '').toUpperCase();

/** Returns the forms in which a label can show a catalog number or lot: "VPK-F03" and "VPKF03". */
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

/** Returns a function that finds a free kit item and reserves it. `taken`: the ids of the kit items in use. */
export function freeItems(items: readonly KitItemKeys[], taken: Set<number | undefined>) {
  const ofNumber = byLabel(items);
  return (number: string | null, lot: string | null): KitItemKeys | undefined => {
    const alike = ofNumber.get(capitals(number));
    const item = alike?.find((one) => !taken.has(one.id) && isSameLot(lot, one.lotCode));
    if (item) taken.add(item.id);
    return item;
  };
}

export function findKitLinks(units: readonly Unit[], items: readonly KitItemKeys[]): KitLink[] {
  const ofTag = new Map(items.map((item) => [item.rfid, item]));
  const byTag = new Map(units.map(({ id, rfid }) => [id, rfid ? ofTag.get(rfid) : undefined]));
  const tagged = new Map([...byTag.values()].map((item) => [item?.id, item]));
  const takeFree = freeItems(
    items,
    new Set([...units.map(({ kitItemId }) => Number(kitItemId)), ...tagged.keys()]),
  );
  return units.flatMap(({ id, catalog, lotCode, rfid, kitItemId }): KitLink[] => {
    const held = !rfid && Number(kitItemId) ? tagged.get(Number(kitItemId)) : undefined;
    if (held) return [{ id, kitItemId: takeFree(held.catNum, held.lotCode)?.id ?? '' }];
    const isFree = !rfid && (kitItemId === '' || kitItemId === 0);
    const item = isFree ? takeFree(catalog, lotCode) : byTag.get(id);
    return item ? [{ id, kitItemId: item.id }] : [];
  });
}

/** Finds the kit items of the case's used units, and stores their ids in the units. */
export async function updateCaseUsages(userId: Id, caseId: Id): Promise<void> {
  const [units, items] = await Promise.all([
    usage.selectUsagesByCaseId(userId, caseId),
    KitItems.selectByCaseId(userId, caseId),
  ]);
  await usage.linkToKits(findKitLinks(units, items));
}

/** Returns the kit items that no used unit of the case refers to. */
export function getAvailableAssignedItems<I extends Pick<KitItem, 'id'>>(
  assignedInventoryItems: readonly I[],
  selectedInventoryItems: readonly Pick<UsageLine, 'kitItemId'>[],
): I[] {
  const used = new Set(selectedInventoryItems.map(({ kitItemId }) => Number(kitItemId)));
  return assignedInventoryItems.filter(({ id }) => !used.has(id));
}
