/**
 * Sets up the screens: their handlers once in a run, and at every start, a reset included, what the sign-in page
 * shows of the last one.
 */
import { shared } from '../../core/sharedState.ts';
import { defaultPreferences, setUp, summarisePreferences } from '../../database/localStorage/setUp.ts';
import { localEntries } from '../../platform/localStorage.ts';
import { setUpLoginScrLabels } from '../applyLabels.ts';
import { setupCommonHandlers } from '../commonHandlers.ts';
import { element, input } from '../page.ts';
import { screens } from '../screens.ts';

/** The customer's own logo, stored as base64 when the customer has one, takes the place of ours. */
function showCustomerLogo(): void {
  const logo = localEntries.getItem('logo');
  if (!logo) return;
  for (const strip of document.querySelectorAll<HTMLElement>('.trelvologo')) {
    strip.style.backgroundImage = `url("data:image/png;base64,${logo}")`;
  }
}

/** Shows the sign-in preferences in one line, here and on the settings page. */
export function showPreferences(): void {
  const text = summarisePreferences(setUp.get() ?? defaultPreferences);
  for (const id of ['preferenceSelections', 'preferenceSelections_Setting']) {
    const summary = document.getElementById(id);
    if (summary) summary.textContent = text;
  }
}

/** Every start begins with today's cases; the next sign-in on line then refreshes what is stored. */
export function setCaseViewRangeDefault(): void {
  if (setUp.get()) setUp.change({ caseRangeStart: 0, caseRangeEnd: 0, prefsChanged: true });
}

export function initView(): void {
  if (!shared.isResetProcessed) {
    for (const screen of screens) screen.setUp();
    setupCommonHandlers();
    input('txtUserName').value = localEntries.getItem('latestUsername') ?? '';
    setUpLoginScrLabels();
  }
  shared.isResetProcessed = false;
  element('lblCustomer').textContent = localEntries.getItem('customerSelect') ?? '';
  if (!setUp.get()) setUp.set(defaultPreferences);
  localEntries.setItem('parallelDownloadSetting', 'true');
  showPreferences();
  showCustomerLogo();
  setCaseViewRangeDefault();
}
