import type { CaseSyncResult } from '../../bl/sync/caseSync.ts';
import { showError } from '../../core/dialogs.ts';

/** The cases are there. This tells what else went wrong on the way. */
export function showSyncNotices({ uploadError, listError }: CaseSyncResult, tell = showError): void {
  for (const error of [uploadError, listError]) if (error) void tell(error);
}
