/** Finds the local id for a new case. */
import { NumberedError } from '../../core/NumberedError.ts';
import { executeReader } from '../commands.ts';
import { borderId, upperBorderId } from '../unsentCases.ts';

const noneLeft =
  'This device holds as many new cases as it can. Go on line and sync your cases, then save this one again.';

/**
 * Selects the local ids in use. This includes ids that only `usage` still contains, because a new case with such an id
 * would contain the units of a deleted case.
 */
const heldIds = `
  SELECT id FROM (
    SELECT id FROM caseHeaders UNION SELECT id FROM caseDetailFull UNION SELECT caseId FROM usage
  ) WHERE id > ? AND id < ?`;

/**
 * Returns the id after the highest local id in use. If 1999 is in use, returns the lowest free id instead. The id is
 * not reserved, so the caller must store one case before asking for the next id.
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
