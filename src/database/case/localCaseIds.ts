/** The number that a case made on the device carries until the server has accepted it. */
import { NumberedError } from '../../core/NumberedError.ts';
import { executeReader } from '../commands.ts';
import { borderId, upperBorderId } from '../unsentCases.ts';

const noneLeft =
  'This device holds as many new cases as it can. Go on line and sync your cases, then save this one again.';

/** Usage counts too: what a case left behind must never turn up in another. */
const heldIds = `
  SELECT id FROM (
    SELECT id FROM caseHeaders UNION SELECT id FROM caseDetailFull UNION SELECT caseId FROM usage
  ) WHERE id > ? AND id < ?`;

/**
 * One above the highest in use by any user of the device; when the range ends there, the lowest that is free.
 * The number is taken only once the case is stored, so one case is saved at a time.
 */
export async function nextLocalId(): Promise<number> {
  const rows = await executeReader<{ id: number }>('customer', heldIds, [borderId, upperBorderId]);
  const held = new Set(rows.map(({ id }) => id));
  let next = Math.max(borderId, ...held) + 1;
  if (next < upperBorderId) return next;
  next = borderId + 1;
  while (held.has(next)) next++;
  if (next < upperBorderId) return next;
  throw new NumberedError(1078, noneLeft);
}
