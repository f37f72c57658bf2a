/**
 * The way in which a download stores cases: each whole, and never over changes that the server does not have. To
 * bring a transaction to the disk takes longer than all the statements of a case, so many cases share one.
 */
import type { Id } from '../../core/id.ts';
import { changeForRows } from '../bulk.ts';
import { atomically, inTurn, isFileFailure, onErrorHandler } from '../commands.ts';
import { callEngine } from '../connection.ts';
import type { Change } from '../engine.ts';
import { idList } from '../idList.ts';
import type { Steps } from '../steps.ts';
import { selectStates } from './caseSyncStates.ts';

export interface CaseChange {
  readonly id: Id;
  /** The case's `fullRowTime` before the server was asked. A full row that was written since then is newer. */
  readonly fullRowTime?: number | null | undefined;
  readonly steps: Steps;
}

function changesOf(steps: Steps): Change[] {
  return steps.flatMap((step): Change | Change[] => {
    if ('data' in step) return step.data?.length ? changeForRows(step, 0, step.data.length) : [];
    const { sql, values = [] } = step;
    return { sql, width: values.length, values };
  });
}

function write(cases: readonly CaseChange[]): Promise<void> {
  const changes = cases.flatMap(({ steps }) => changesOf(steps));
  return atomically('customer', () => callEngine('runAll', 'customer', changes));
}

const selectThese = `
  SELECT id, isUnsent, fullRowTime FROM (${selectStates}) WHERE id IN (SELECT value FROM json_each(?))`;

/**
 * Runs all steps of a case or none, and none while the user's case is unsent or newer than the change, or to be left alone.
 * No other change gets between the look at the cases and the last step. Resolves with the failures of those that could not
 * be stored.
 */
export function changeUnlessUnsent(
  userId: Id,
  cases: readonly CaseChange[],
  isLeftAlone: (caseId: Id) => boolean = () => false,
): Promise<unknown[]> {
  return inTurn('customer', async () => {
    const ids = idList(cases.map(({ id }) => id));
    const { rows } = await callEngine('run', 'customer', selectThese, [userId, ids]);
    const states = new Map(rows.map(([id, ...state]) => [Number(id), state]));
    const sound = cases.filter(({ id, fullRowTime }) => {
      const [isUnsent = 0, storedTime = null] = states.get(Number(id)) ?? [];
      return !isUnsent && !isLeftAlone(id) && (fullRowTime === undefined || fullRowTime === storedTime);
    });
    const failures: unknown[] = [];
    try {
      await write(sound);
    } catch (error) {
      if (isFileFailure(error)) throw error;
      // One case that cannot be stored must not keep the others away.
      for (const one of sound) {
        await write([one]).catch((error) => {
          onErrorHandler(error);
          failures.push(error);
        });
      }
    }
    return failures;
  });
}
