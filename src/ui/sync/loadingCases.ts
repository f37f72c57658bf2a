/** The page between a sign-in and home, on which the user's cases are loaded. */
import { idleTimeout } from '../../bl/session/idleTimeout.ts';
import { offerOffLine } from '../../bl/session/offLine.ts';
import { signedIn } from '../../bl/session/signedIn.ts';
import { loadingCaseFromTheServer } from '../../bl/sync/caseSync.ts';
import { confirm, showError } from '../../core/dialogs.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { syncPage } from './syncPage.ts';

const id = 'loadingCaseFromTheServer';

/** Without the server's word the cases are there as the device has them. */
async function offerHome(otherwise?: () => void): Promise<void> {
  const isHere = pageFramework.thisVisit();
  const isOffLine = await offerOffLine(confirm);
  if (!isHere()) return;
  if (!isOffLine) return otherwise?.();
  signedIn.isOffLine = true;
  pageFramework.goToRight('#home');
}

function backToSignIn(error?: unknown): void {
  if (error) void showError(error);
  pageFramework.goToRight('#login');
}

export const loadingCasesPage = syncPage({
  id,
  title: 'lbl_connecting',
  status: 'lbl_loading_cases',
  run: (showProgress) => loadingCaseFromTheServer(id, undefined, undefined, showProgress),
  onSuccess: () => pageFramework.goToLeft('#home'),
  onError: (error) => void offerHome(() => backToSignIn(error)),
  // Whoever says no goes on waiting.
  onSilence: () => void offerHome(),
  leave() {
    if (!idleTimeout.enabled) idleTimeout.start();
  },
});
