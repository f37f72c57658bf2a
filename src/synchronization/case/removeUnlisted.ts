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
 * Removes the cases that are on this device (`local`), but not in the server's list (`listed`). An empty list may be a
 * fault of the server. Then the cases are only flagged for download, and `caseDetailService` requests each case by its
 * id.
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
  listedStamps.forget(customer, unlisted);
  if (listed.length > 0) return removeCases(userId, unlisted);
  await caseSyncStates.flagForDownload(userId, unlisted);
}

/**
 * Downloads the case headers of the given days, and removes the cases that the server no longer lists. `scope`: which
 * cases are requested, for example only the user's own cases. All other cases stay on the device.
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
