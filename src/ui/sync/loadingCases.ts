/** The page between a sign-in and home, on which the user's cases are loaded. */
import { idleTimeout } from '../../bl/session/idleTimeout.ts';
import { loadingCaseFromTheServer } from '../../bl/sync/caseSync.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { syncPage } from './syncPage.ts';

const id = 'loadingCaseFromTheServer';

export const loadingCasesPage = syncPage({
  id,
  title: 'lbl_connecting',
  status: 'lbl_loading_cases',
  run: (showProgress) => loadingCaseFromTheServer(id, undefined, undefined, showProgress),
  onSuccess: () => pageFramework.goToLeft('#home'),
  onError: () => pageFramework.goToRight('#login'),
  leave() {
    if (!idleTimeout.enabled) idleTimeout.start();
  },
});
