import type { Id } from '../../core/id.ts';
import { removeCases } from '../../database/case/deleteCases.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import { caseSyncStates } from '../../database/sync/caseSyncStates.ts';

/**
 * Removes those of the `local` cases that the server did not list. A server that lists nothing at all may be at
 * fault: then they stay, and `caseDetailService` will ask for each by its id. One that was moved to another day gets
 * its new date that way.
 */
export async function removeUnlisted(
  customer: string,
  userId: Id,
  local: readonly number[],
  listed: readonly number[],
): Promise<void> {
  const isListed = new Set(listed);
  const unlisted = local.filter((id) => !isListed.has(id));
  requireOpen(customer);
  if (listed.length === 0) await caseSyncStates.flagForDownload(userId, unlisted);
  else await removeCases(userId, unlisted);
}
