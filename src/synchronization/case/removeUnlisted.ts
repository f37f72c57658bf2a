import type { Id } from '../../core/id.ts';
import { caseHeaders as table } from '../../database/case/caseHeaders.ts';
import { removeCases } from '../../database/case/deleteCases.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import type { Session } from '../../database/session/currentSession.ts';
import type { Preferences } from '../../database/session/setUp.ts';
import { caseSyncStates } from '../../database/sync/caseSyncStates.ts';
import { caseHeaders } from './caseHeadersDownload.ts';
import type { CaseWindow } from './caseWindow.ts';
import { listedStamps } from './listedStamps.ts';

/**
 * Removes those of the `local` cases that the server did not list. A server that lists nothing at all may be at
 * fault: then they stay, and `caseDetailService` will ask for each by its id. One that was moved to another day gets
 * its new date that way, and one that was deleted goes.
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
  if (listed.length > 0) return removeCases(userId, unlisted);
  listedStamps.forget(customer, unlisted);
  await caseSyncStates.flagForDownload(userId, unlisted);
}

/**
 * Brings the headers of these days up to date with the server's list of the scope. Of the cases that the list lacks it
 * removes those that it should have held: all others came with the list of another view.
 */
export async function syncHeaders(
  { customer, userId, sessionId }: Session,
  scope: Preferences['caseDownloads'],
  { start, end }: CaseWindow,
  salesRepId: Id = userId,
): Promise<void> {
  const local = await table.selectInScope(userId, scope, salesRepId, start, end);
  const listed = await caseHeaders(customer, userId, sessionId, scope, start, end, salesRepId);
  await removeUnlisted(customer, userId, local, listed);
}
