/**
 * Which used unit gets which item of the case's kits. A tag is one physical item, so it decides alone. Of the units without
 * one, the first gets an item of its number and lot that no other unit has. A unit that already has the item of a tag gives
 * way to it, and gets another one alike, or none.
 */
import type { Id } from '../../core/id.ts';
import { type KitItem, type KitItemKeys, KitItems } from '../case/KitItems.ts';
import { type KitLink, usage } from './usage.ts';
import type { UsageLine, UsageRow } from './usageReads.ts';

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

/** Gives out the items that no unit has, each once. `taken`: the ids of all others. */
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

/** Gives the units that were taken from the case's kits the ids of their kit items. */
export async function updateCaseUsages(userId: Id, caseId: Id): Promise<void> {
  const [units, items] = await Promise.all([
    usage.selectUsagesByCaseId(userId, caseId),
    KitItems.selectByCaseId(userId, caseId),
  ]);
  await usage.linkToKits(findKitLinks(units, items));
}

/** The kit items that no line of the case uses yet. */
export function getAvailableAssignedItems<I extends Pick<KitItem, 'id'>>(
  assignedInventoryItems: readonly I[],
  selectedInventoryItems: readonly Pick<UsageLine, 'kitItemId'>[],
): I[] {
  const used = new Set(selectedInventoryItems.map(({ kitItemId }) => Number(kitItemId)));
  return assignedInventoryItems.filter(({ id }) => !used.has(id));
}
