/** Creates the pages once, and shows the sign-in page at each start and after each reset. */
import { parallelDownload } from '../../bl/session/signInPreferences.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { setUp } from '../../database/session/setUp.ts';
import { setupCommonHandlers } from '../commonHandlers.ts';
import { showCustomerLogo } from '../customerLogo.ts';
import { screens } from '../screens.ts';
import { loginPage, showLatestUser } from '../session/login.ts';

/** Resets the range of days, so that the next sign-in downloads only the cases of today. */
function setCaseViewRangeDefault(): void {
  setUp.change({ caseRangeStart: 0, caseRangeEnd: 0, prefsChanged: true });
}

let isSetUp = false;

function setUpScreens(pages: HTMLElement): void {
  for (const screen of screens) screen.setUp(pages);
  setupCommonHandlers();
  isSetUp = true;
}

export function initView(pages: HTMLElement): void {
  if (!isSetUp) setUpScreens(pages);
  setCaseViewRangeDefault();
  parallelDownload.set(true);
  showCustomerLogo();
  if (pageFramework.currentPage) pageFramework.goToRight(`#${loginPage.id}`);
  else pageFramework.showFirst(loginPage.id);
  showLatestUser();
}
