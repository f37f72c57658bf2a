/**
 * Changes the usage of the open case. Every change marks the case "*" in its own transaction: were the app closed before
 * the user saves, the next download would otherwise take the units away.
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

/** The server knows the prices. As texts they are compared, so all new units have the same. */
export const newPrices = { unitListPrice: '0.00', unitActualPrice: '0.00', priceException: '' };

/** A unit as the pages enter it. */
export type UsageEntry = Omit<NewUsage, 'userId' | 'caseId' | 'committedToServer'>;

/** Stores what the steps change, together with the case's mark. */
export async function change(openCase: OpenCase, group: ViewGroup, steps: () => Steps): Promise<void> {
  const { userId } = openCase;
  await executeTransaction('customer', () => [
    ...caseHeaders.steps.updateNoSave(userId, openCase.id, openCase.id, '*'),
    ...steps(),
  ]);
  openCase.updateUsages = true;
  markCaseAsNotSaved(openCase, group);
}

/** The units are stored by then. A link that fails now comes with the next change, and nobody enters them twice. */
export const relink = ({ userId, id }: Pick<OpenCase, 'userId' | 'id'>) =>
  updateCaseUsages(userId, id).catch(log);

const insertSteps = ({ userId, id: caseId }: OpenCase, entries: readonly UsageEntry[]): Steps =>
  table.steps.insertMultiple(entries.map((entry) => ({ ...entry, userId, caseId, committedToServer: 0 })));

export async function insertUsage(openCase: OpenCase, ...entries: readonly UsageEntry[]): Promise<void> {
  await change(openCase, 'usages', () => insertSteps(openCase, entries));
  await relink(openCase);
}

/**
 * One more unit like this, at the price that was agreed for it, with its reason. Tag and kit item belong to one unit
 * alone. So does a price that a cap has set: in the copy it would be locked.
 */
const copyOf = (unit: UsageRow): UsageEntry => ({
  ...unit,
  ...(hasCappedPrice(unit) && newPrices),
  rfid: '',
  kitItemId: '',
  usageTypeId: 0,
});

/** One more unit like that of the row. */
export async function addUsagesById(openCase: OpenCase, id: Id): Promise<void> {
  const [unit] = await table.selectUsagesById(id);
  if (!unit) throw new Error(`No used unit has the id ${id}.`);
  await insertUsage(openCase, copyOf(unit));
}

const removal = (ids: Id | readonly Id[]): Steps => [
  ...removedUsage.steps.add(ids),
  ...table.steps.removeByIds(ids),
];

/** What the user can change in a line. */
interface LineEdit {
  readonly quantity: number;
  readonly inventoryLoc: Id;
  readonly shipTo: Id;
  readonly replShipMethod: Id;
  readonly notes: string;
}

/** Changes all units of a line, with fewer or more of them when the quantity is another one. */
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

/** Row ids joined by ",", or a list. */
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

/** The lines of the case, in which units that are alike stand together. */
export function getEntries({ userId, id }: OpenCase): Promise<UsageLine[]> {
  return table.selectGroup(userId, id);
}

/** Those that no unit of the case is. Its kits may have been assigned after the units were scanned. */
export async function getFreeKitItems<I extends Pick<KitItem, 'id'>>(
  openCase: OpenCase,
  items: readonly I[],
): Promise<I[]> {
  await relink(openCase);
  return getAvailableAssignedItems(items, await getEntries(openCase));
}
