/**
 * The way in which a download stores cases: each whole, and never over changes that the server does not have. To
 * bring a transaction to the disk takes longer than all the statements of a case, so many cases share one.
 */
import type { Id } from '../../core/sharedState.ts';
import { addRowValues } from '../bulk.ts';
import { inTurn } from '../commands.ts';
import { callEngine } from '../connection.ts';
import type { Change } from '../engine.ts';
import { idList } from '../idList.ts';
import type { Steps } from '../steps.ts';
import { unsent } from '../unsentCases.ts';

export interface CaseChange {
  readonly id: Id;
  readonly steps: Steps;
}

function changesOf(steps: Steps): Change[] {
  return steps.flatMap((step): Change | Change[] => {
    const { sql } = step;
    if (!('data' in step)) return { sql, values: step.values ?? [] };
    return (step.data ?? []).map((row, index) => {
      const values: unknown[] = [];
      addRowValues(values, step, row as Readonly<Record<string, unknown>>, index);
      return { sql, values };
    });
  });
}

async function write(cases: readonly CaseChange[]): Promise<void> {
  try {
    await callEngine('begin', 'customer');
    await callEngine(
      'runAll',
      'customer',
      cases.flatMap(({ steps }) => changesOf(steps)),
    );
    await callEngine('commit', 'customer');
  } catch (error) {
    // The first failure is the one to tell.
    await callEngine('rollback', 'customer').catch(() => undefined);
    throw error;
  }
}

const findUnsent = `
  SELECT id FROM caseHeaders
  WHERE userId = ? AND id IN (SELECT value FROM json_each(?)) AND (${unsent.caseHeaders})`;

/**
 * Runs all steps of a case or none, and none while the user's case is unsent. No other change gets between the look
 * at the cases and the last step. Resolves with the failures of those that could not be stored.
 */
export function changeUnlessUnsent(userId: Id, cases: readonly CaseChange[]): Promise<unknown[]> {
  return inTurn('customer', async () => {
    const ids = idList(cases.map(({ id }) => id));
    const { rows } = await callEngine('run', 'customer', findUnsent, [userId, ids]);
    const unsentIds = new Set(rows.map(([id]) => Number(id)));
    const sound = cases.filter(({ id }) => !unsentIds.has(Number(id)));
    const failures: unknown[] = [];
    try {
      await write(sound);
    } catch {
      // One case that cannot be stored must not keep the others away.
      for (const one of sound) await write([one]).catch((error) => failures.push(error));
    }
    return failures;
  });
}
