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
 * Removes the `local` cases that the server did not list. An empty list may be a fault of the server. Then the cases
 * are only flagged, and `caseDetailService` requests each by its id: a case that was moved to another day gets its new
 * date, and a deleted one is removed.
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
 * Updates the headers of these days from the server's list for the scope. Of the unlisted cases, only those in the
 * scope are removed. The others were downloaded for other views.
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
