/**
 * Changes the usage of the open case. Every change also sets the case's mark "*" in the same transaction. Without the
 * mark, the next download would delete the new units if the app is closed before the user saves.
 */
import type { Id } from '../../core/id.ts';
import { log } from '../../core/log.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import type { KitItem } from '../../database/case/KitItems.ts';
import { executeTransaction } from '../../database/commands.ts';
import type { Steps } from '../../database/steps.ts';
import { getAvailableAssignedItems, updateCaseUsages } from '../../database/usage/kitLinks.ts';
import { removedUsage } from '../../database/usage/removedUsage.ts';
import { hasCappedPrice } from '../../database/usage/unitChanges.ts';
import { type NewUsage, usage as table } from '../../database/usage/usage.ts';
import type { UsageLine, UsageRow } from '../../database/usage/usageReads.ts';
import { markCaseAsNotSaved, type OpenCase, type ViewGroup } from '../case/openCase.ts';

/**
 * The prices of a new unit, until the server sends other prices. Prices are compared as texts, so a unit with the price
 * "0" would not be in the same line as a unit with the price "0.00".
 */
export const newPrices = { unitListPrice: '0.00', unitActualPrice: '0.00', priceException: '' };

/** A new unit, without the ids of the user and the case. */
export type UsageEntry = Omit<NewUsage, 'userId' | 'caseId' | 'committedToServer'>;

/** Also sets the case's mark "*", in the same transaction. */
export async function change(openCase: OpenCase, group: ViewGroup, steps: () => Steps): Promise<void> {
  const { userId } = openCase;
  await executeTransaction('customer', () => [
    ...caseHeaders.steps.updateNoSave(userId, openCase.id, openCase.id, '*'),
    ...steps(),
  ]);
  openCase.updateUsages = true;
  markCaseAsNotSaved(openCase, group);
}

/**
 * Finds the kit items of the case's units. A failure is only logged, because an error would make the user enter the
 * stored units twice. The next change of the usage tries again.
 */
export const relink = ({ userId, id }: Pick<OpenCase, 'userId' | 'id'>) =>
  updateCaseUsages(userId, id).catch(log);

const insertSteps = ({ userId, id: caseId }: OpenCase, entries: readonly UsageEntry[]): Steps =>
  table.steps.insertMultiple(entries.map((entry) => ({ ...entry, userId, caseId, committedToServer: 0 })));

export async function insertUsage(openCase: OpenCase, ...entries: readonly UsageEntry[]): Promise<void> {
  await change(openCase, 'usages', () => insertSteps(openCase, entries));
  await relink(openCase);
}

/**
 * RFID tag and kit item are not copied, because each belongs to one unit. A price that was set by a cap is not copied
 * either, because the user could not change it.
 */
const copyOf = (unit: UsageRow): UsageEntry => ({
  ...unit,
  ...(hasCappedPrice(unit) && newPrices),
  rfid: '',
  kitItemId: '',
  usageTypeId: 0,
});

/** Adds a copy of the unit with this id. */
export async function addUsagesById(openCase: OpenCase, id: Id): Promise<void> {
  const [unit] = await table.selectUsagesById(id);
  if (!unit) throw new Error(`No used unit has the id ${id}.`);
  await insertUsage(openCase, copyOf(unit));
}

const removal = (ids: Id | readonly Id[]): Steps => [
  ...removedUsage.steps.add(ids),
  ...table.steps.removeByIds(ids),
];

interface LineEdit {
  readonly quantity: number;
  readonly inventoryLoc: Id;
  readonly shipTo: Id;
  readonly replShipMethod: Id;
  readonly notes: string;
}

export async function changeLine(openCase: OpenCase, line: UsageLine, edit: LineEdit): Promise<void> {
  const { quantity, ...values } = edit;
  const ids = line.id.split(',');
  const [first] = await table.selectUsagesById(Number(ids[0]));
  if (!first) throw new Error(`The units ${line.id} are not there any more.`);
  const { catalog, lotCode, description, kitItemId } = line;
  const edited = { catalog, lotCode, description, ...values, quantity: 1, usageTypeId: 0 };
  const copy = { ...copyOf(first), ...edited, externalInventoryLoc: values.inventoryLoc };
  const surplus = Math.max(0, ids.length - quantity);
  const copies = Array<UsageEntry>(Math.max(0, quantity - ids.length)).fill(copy);
  await change(openCase, 'usages', () => [
    ...removal(ids.slice(0, surplus)),
    ...table.steps.updateUsage({ ...edited, kitItemId: kitItemId ?? '' }, ids.slice(surplus)),
    ...insertSteps(openCase, copies),
  ]);
  await relink(openCase);
}

/** `ids`: the row ids of the units as a list, or as a text such as "12,13". */
export async function removeByIds(openCase: OpenCase, ids: Id | readonly Id[]): Promise<void> {
  await change(openCase, 'deletedUsages', () => removal(ids));
  await relink(openCase);
}

export async function removeByCaseId(openCase: OpenCase): Promise<void> {
  const { userId } = openCase;
  await change(openCase, 'deletedUsages', () => [
    ...removedUsage.steps.addAll(userId, openCase.id),
    ...table.steps.removeByCaseId(userId, openCase.id),
  ]);
}

/** Combines units into one line if all values that the user can choose are the same. */
export function getEntries({ userId, id }: OpenCase): Promise<UsageLine[]> {
  return table.selectGroup(userId, id);
}

/**
 * Returns the kit items that no unit of the case refers to. Updates these references first, because the kits may have
 * been assigned after the units were scanned.
 */
export async function getFreeKitItems<I extends Pick<KitItem, 'id'>>(
  openCase: OpenCase,
  items: readonly I[],
): Promise<I[]> {
  await relink(openCase);
  return getAvailableAssignedItems(items, await getEntries(openCase));
}
