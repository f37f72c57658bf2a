import type { Id } from '../../core/id.ts';
import { inTurn, runReader, runTransaction } from '../commands.ts';
import { requireOpen } from '../customerDatabase.ts';
import type { Steps } from '../steps.ts';
import type { RemovedUnit } from './removedUsage.ts';
import type { CopiedUnit } from './unchangedUsage.ts';
import type { UsageRow } from './usageReads.ts';

/** All that the device has of a case's usage. */
export interface UsageParts {
  readonly units: readonly UsageRow[];
  readonly removed: readonly RemovedUnit[];
  readonly copies: readonly CopiedUnit[];
}

/** For steps that depend on the units of a case: nobody changes these before the steps have run. */
export function changeUsage(
  customer: string,
  userId: Id,
  caseId: Id,
  makeSteps: (parts: UsageParts) => Steps,
): Promise<void> {
  const read = <R>(table: 'usage' | 'removedUsage' | 'unchangedUsage') =>
    runReader<R>('customer', `SELECT * FROM ${table} WHERE userId = ? AND caseId = ? ORDER BY id`, [
      userId,
      caseId,
    ]);
  return inTurn('customer', async () => {
    requireOpen(customer);
    const steps = makeSteps({
      units: await read<UsageRow>('usage'),
      removed: await read<RemovedUnit>('removedUsage'),
      copies: await read<CopiedUnit>('unchangedUsage'),
    });
    await runTransaction('customer', steps);
  });
}
