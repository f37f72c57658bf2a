/**
 * Changes the usage of the open case. Every change marks the case "*" in its own transaction: were the app closed before
 * the user saves, the next download would otherwise take the units away.
 */
import type { Id } from '../../core/id.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import { KitItems } from '../../database/case/KitItems.ts';
import { executeTransaction } from '../../database/commands.ts';
import type { Steps } from '../../database/steps.ts';
import { type EditedUsage, type NewUsage, usage as table } from '../../database/usage/usage.ts';
import type { UsageLine } from '../../database/usage/usageReads.ts';
import { markCaseAsNotSaved, type OpenCase, type ViewGroup } from '../case/openCase.ts';
import { findKitLinks } from './kitLinks.ts';

/** A unit as the pages enter it. */
export type UsageEntry = Omit<NewUsage, 'userId' | 'caseId' | 'committedToServer'>;

async function change(openCase: OpenCase, group: ViewGroup, steps: () => Steps): Promise<void> {
  const { userId } = openCase;
  await executeTransaction('customer', () => [
    ...caseHeaders.steps.updateNoSave(userId, openCase.id, openCase.id, '*'),
    ...steps(),
  ]);
  openCase.updateUsages = true;
  markCaseAsNotSaved(openCase, group);
}

/** Gives the units that were taken from the case's kits the ids of their kit items. No link is ever taken away. */
export async function updateCaseUsages({ userId, id }: Pick<OpenCase, 'userId' | 'id'>): Promise<void> {
  const [units, items] = await Promise.all([
    table.selectUsagesByCaseId(userId, id),
    KitItems.selectByCaseId(userId, id),
  ]);
  await table.linkToKits(findKitLinks(units, items));
}

export async function insertUsage(openCase: OpenCase, ...entries: readonly UsageEntry[]): Promise<void> {
  await change(openCase, 'usages', () => {
    const { userId, id: caseId } = openCase;
    return table.steps.insertMultiple(
      entries.map((entry) => ({ ...entry, userId, caseId, committedToServer: 0 })),
    );
  });
  await updateCaseUsages(openCase);
}

/** Writes the same values into all units of a line: row ids joined by ",", or a list. */
export async function updateUsage(
  openCase: OpenCase,
  line: Omit<EditedUsage, 'kitItemId' | 'usageTypeId'> & Partial<EditedUsage>,
  ids: Id | readonly Id[],
): Promise<void> {
  const complete = { ...line, kitItemId: line.kitItemId ?? '', usageTypeId: line.usageTypeId ?? 0 };
  await change(openCase, 'usages', () => table.steps.updateUsage(complete, ids));
  await updateCaseUsages(openCase);
}

/** One more unit like that of the row. Tag and kit item belong to one unit alone, prices come from the server. */
export async function addUsagesById(openCase: OpenCase, id: Id): Promise<void> {
  const [unit] = await table.selectUsagesById(id);
  if (!unit) throw new Error(`No used unit has the id ${id}.`);
  const ownValues = { rfid: '', kitItemId: '', usageTypeId: 0, unitActualPrice: 0, unitListPrice: 0 };
  await insertUsage(openCase, { ...unit, ...ownValues });
}

/** Row ids joined by ",", or a list. */
export async function removeByIds(openCase: OpenCase, ids: Id | readonly Id[]): Promise<void> {
  await change(openCase, 'deletedUsages', () => table.steps.removeByIds(ids));
}

export async function removeByCaseId(openCase: OpenCase): Promise<void> {
  await change(openCase, 'deletedUsages', () => table.steps.removeByCaseId(openCase.userId, openCase.id));
}

/** The lines of the case, in which units that are alike stand together. */
export function getEntries({ userId, id }: OpenCase): Promise<UsageLine[]> {
  return table.selectGroup(userId, id);
}
