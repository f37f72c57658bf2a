import type { Id } from '../../core/id.ts';
import { inTurn, runReader, runTransaction } from '../commands.ts';
import { requireOpen } from '../customerDatabase.ts';
import type { Steps } from '../steps.ts';
import type { RemovedUnit } from './removedUsage.ts';
import type { CopiedUnit } from './unchangedUsage.ts';
import type { UsageRow } from './usageReads.ts';

/** For steps that depend on the units of a case: nobody changes these before the steps have run. */
export function changeUsage(
  customer: string,
  userId: Id,
  caseId: Id,
  makeSteps: (
    units: readonly UsageRow[],
    removed: readonly RemovedUnit[],
    copies: readonly CopiedUnit[],
  ) => Steps,
): Promise<void> {
  const read = <R>(table: 'usage' | 'removedUsage' | 'unchangedUsage') =>
    runReader<R>('customer', `SELECT * FROM ${table} WHERE userId = ? AND caseId = ? ORDER BY id`, [
      userId,
      caseId,
    ]);
  return inTurn('customer', async () => {
    requireOpen(customer);
    const steps = makeSteps(
      await read<UsageRow>('usage'),
      await read<RemovedUnit>('removedUsage'),
      await read<CopiedUnit>('unchangedUsage'),
    );
    await runTransaction('customer', steps);
  });
}
