/** The way in which a download stores a case: whole, and never over changes that the server does not have. */
import type { Id } from '../../core/sharedState.ts';
import { inTurn, runTransaction } from '../commands.ts';
import { callEngine } from '../connection.ts';
import type { Steps } from '../steps.ts';
import { unsent } from '../unsentCases.ts';

const findUnsent = `SELECT 1 FROM caseHeaders WHERE userId = ? AND id = ? AND (${unsent.caseHeaders})`;

/**
 * Runs all steps or none. While the user's case is unsent it runs none, and says so by `false`. No other change
 * gets between the look at the case and the last step.
 */
export function changeUnlessUnsent(userId: Id, caseId: Id, steps: Steps): Promise<boolean> {
  return inTurn('customer', async () => {
    const { rows } = await callEngine('run', 'customer', findUnsent, [userId, caseId]);
    if (rows.length > 0) return false;
    await runTransaction('customer', steps);
    return true;
  });
}
