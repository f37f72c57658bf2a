/**
 * Sets up the screens: their handlers once in a run, and at every start, a reset included, what the sign-in page
 * shows of the last one.
 */
import { parallelDownload } from '../../bl/session/signInPreferences.ts';
import { shared } from '../../core/sharedState.ts';
import { historyLogin } from '../../database/session/historyLogin.ts';
import { setUp } from '../../database/session/setUp.ts';
import { localEntries } from '../../platform/localStorage.ts';
import { setUpLoginScrLabels } from '../applyLabels.ts';
import { setupCommonHandlers } from '../commonHandlers.ts';
import { input } from '../page.ts';
import { screens } from '../screens.ts';
import { startSignIn } from '../session/login.ts';

/** The customer's own logo, stored as base64 when the customer has one, takes the place of ours. */
function showCustomerLogo(): void {
  const logo = localEntries.getItem('logo');
  for (const strip of document.querySelectorAll<HTMLElement>('.trelvologo')) {
    strip.style.backgroundImage = logo ? `url("data:image/png;base64,${logo}")` : '';
  }
}

/** Every start begins with today's cases; the next sign-in on line then refreshes what is stored. */
function setCaseViewRangeDefault(): void {
  setUp.change({ caseRangeStart: 0, caseRangeEnd: 0, prefsChanged: true });
}

export function initView(): void {
  if (!shared.isResetProcessed) {
    for (const screen of screens) screen.setUp();
    setupCommonHandlers();
    setUpLoginScrLabels();
  }
  shared.isResetProcessed = false;
  setCaseViewRangeDefault();
  parallelDownload.set(true);
  startSignIn();
  input('txtUserName').value = historyLogin.getLatestUsername() ?? '';
  showCustomerLogo();
}
