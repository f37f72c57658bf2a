/**
 * Merges the product systems and items that a case requests on this device and on the server. Each system or item is
 * merged separately.
 */
import { unpackRecords } from '../../core/packedTexts.ts';
import type { RequestedItem } from '../../database/case/caseInventoryItems.ts';
import type { KnownValues } from '../../database/case/unsentFields.ts';
import type { Question } from './settledPlan.ts';

/** The requested quantity of each system or item, by its key. */
type Needs = ReadonlyMap<string, string>;

export interface NeedsLists {
  /** The packed product systems, as they are sent to the server. */
  readonly assignedProdSystems?: unknown;
  /** The same product systems, packed as the pages use them. */
  readonly productSystems?: unknown;
  readonly requestedItems: readonly RequestedItem[];
}

const unpack = (list: unknown) => unpackRecords(String(list ?? ''));

/** The keys contain the category, because the same system can be requested in several categories. */
const keyOfSent = ([id, , categoryId]: readonly string[]) => `system ${categoryId}/${id}`;
const keyOfShown = ([categoryId, , id]: readonly string[]) => `system ${categoryId}/${id}`;
const keyOfItem = ({ inventoryItemId }: Pick<RequestedItem, 'inventoryItemId'>) => `item ${inventoryItemId}`;

const readSystems = (packed: unknown): Needs =>
  new Map(unpack(packed).map((record) => [keyOfSent(record), String(Number(record[3]) || 1)]));

const readItems = (items: readonly Pick<RequestedItem, 'inventoryItemId' | 'qty'>[]): Needs =>
  new Map(items.map((item) => [keyOfItem(item), String(item.qty)]));

/** Packs the items into one text, because the table `unsentFields` stores one text for each field. */
export const packItems = (items: readonly RequestedItem[]): string =>
  JSON.stringify(items.map(({ inventoryItemId, qty }) => ({ inventoryItemId, qty })));

/** If a system or item is missing in a list, its quantity is an empty text. */
function compare(
  own: Needs,
  known: readonly Needs[],
  present: Needs,
  nameOf: (key: string) => string,
): Question[] {
  const keys = new Set([present, own, ...known].flatMap((needs) => [...needs.keys()]));
  return [...keys].map((key) => {
    const quantity = (needs: Needs) => needs.get(key) ?? '';
    const fieldOfItem = own.has(key) ? 'productSystems' : 'removedItems';
    return {
      key,
      field: key.startsWith('item') ? fieldOfItem : 'systems',
      name: nameOf(key),
      shown: quantity(present) || '0',
      entered: quantity(own) || '0',
      own: quantity(own),
      known: known.map(quantity),
      present: quantity(present),
    };
  });
}

export function needsQuestions(
  own: NeedsLists,
  present: NeedsLists,
  isUnsent: (field: string) => boolean,
  known: KnownValues,
): Question[] {
  const systemNames = new Map(
    [own, present].flatMap(({ productSystems }) =>
      unpack(productSystems).map((record) => [keyOfShown(record), record[3]] as const),
    ),
  );
  const itemNames = new Map(
    [...own.requestedItems, ...present.requestedItems].map((item) => [keyOfItem(item), item.catNum]),
  );
  const knownOf = (field: string) => known.get(field) ?? [];
  return [
    ...(isUnsent('assignedProdSystems')
      ? compare(
          readSystems(own.assignedProdSystems),
          knownOf('assignedProdSystems').map(readSystems),
          readSystems(present.assignedProdSystems),
          (key) => systemNames.get(key) ?? '',
        )
      : []),
    ...(isUnsent('requestedItems')
      ? compare(
          readItems(own.requestedItems),
          knownOf('requestedItems').map((packed) => readItems(JSON.parse(packed))),
          readItems(present.requestedItems),
          (key) => itemNames.get(key) ?? '',
        )
      : []),
  ];
}

/** `isOwn`: true if the system or item is taken from this device, not from the server. */
export function mergeNeeds(own: NeedsLists, present: NeedsLists, isOwn: (key: string) => boolean) {
  function merge<Entry>(
    ownEntries: readonly Entry[],
    entries: readonly Entry[],
    keyOf: (entry: Entry) => string,
  ) {
    const ours = new Map(ownEntries.map((entry) => [keyOf(entry), entry]));
    const theirs = new Map(entries.map((entry) => [keyOf(entry), entry]));
    return [...new Set([...theirs.keys(), ...ours.keys()])]
      .map((key) => (isOwn(key) ? ours : theirs).get(key))
      .filter((entry) => entry !== undefined);
  }
  const mergeSystems = (
    name: 'assignedProdSystems' | 'productSystems',
    keyOf: (record: readonly string[]) => string,
  ) =>
    merge(unpack(own[name]), unpack(present[name]), keyOf)
      .map((record) => record.join('||'))
      .join('~~');
  return {
    assignedProdSystems: mergeSystems('assignedProdSystems', keyOfSent),
    productSystems: mergeSystems('productSystems', keyOfShown),
    requestedItems: merge(own.requestedItems, present.requestedItems, keyOfItem),
  };
}
