/** The page that opens after a sign-in and downloads the user's cases. Then the home page opens. */
import { idleTimeout } from '../../bl/session/idleTimeout.ts';
import { offerOffLine } from '../../bl/session/offLine.ts';
import { signedIn } from '../../bl/session/signedIn.ts';
import { loadingCaseFromTheServer } from '../../bl/sync/caseSync.ts';
import { confirm, showError } from '../../core/dialogs.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { syncPage } from './syncPage.ts';

const id = 'loadingCaseFromTheServer';

/** Opens the home page if the user agrees to work off line with the stored cases. Otherwise calls `otherwise`. */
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
  // If the user does not want to work off line, the page continues to wait.
  onSilence: () => void offerHome(),
  leave() {
    if (!idleTimeout.enabled) idleTimeout.start();
  },
});
