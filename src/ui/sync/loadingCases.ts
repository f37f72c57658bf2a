/** The page between a sign-in and home, on which the user's cases are loaded. */
import { html } from 'lit-html';
import { idleTimeout } from '../../bl/session/idleTimeout.ts';
import { loadingCaseFromTheServer } from '../../bl/sync/caseSync.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import type { Screen } from '../page.ts';
import { syncOnArrival, syncPage } from './syncPage.ts';

const page = 'loadingCaseFromTheServer';

const loadingPage = syncPage(
  page,
  html`<span id="lbl_connecting">Connecting...</span>`,
  html`<span id="lbl_loading_cases">Loading Cases from the server</span>`,
);

function setupHandlersForLoadingCases(): void {
  syncOnArrival(page, {
    run: (showProgress) => loadingCaseFromTheServer(page, undefined, undefined, showProgress),
    onSuccess: () => pageFramework.goToLeft('#home'),
    onError: () => pageFramework.goToRight('#login'),
  });
  pageFramework.onPageStart(page, (direction) => {
    if (direction === 'out' && !idleTimeout.enabled) idleTimeout.start();
  });
}

export const loadingCasesScreen: Screen = { pages: [loadingPage], setUp: setupHandlersForLoadingCases };
