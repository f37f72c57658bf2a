/**
 * Stores downloaded cases. Each case is stored completely or not at all, and unsent changes are never overwritten. Many
 * cases share one transaction, because writing a transaction to the disk takes longer than all statements of a case.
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
  /**
   * The case's `fullRowTime` before the request. If this time has changed since, the stored row is newer than the
   * reply.
   */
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
 * Runs the steps of each case. A case is skipped if it is unsent, if its full row is newer than the reply, or if
 * `isLeftAlone` returns true. No other database call can run between this check and the last step. Resolves with the
 * errors of the cases that could not be stored.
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
      // Store each case separately, so that a faulty case does not prevent the other cases from being stored.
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
