/** The home page, which shows the menu. When the page opens, the open case is closed. */
import './home.css';
import { html } from 'lit-html';
import { interruptedVisit } from '../../bl/case/interruptedVisit.ts';
import { currentCase } from '../../bl/case/openCase.ts';
import { loadListCaseView } from '../../bl/lists/pickLists.ts';
import { account } from '../../bl/session/account.ts';
import { idleTimeout } from '../../bl/session/idleTimeout.ts';
import { logOut } from '../../bl/session/logOut.ts';
import { logOutSSO } from '../../bl/session/singleSignOn.ts';
import { settings } from '../../bl/settings/settings.ts';
import { underOverlay } from '../../core/background.ts';
import { selectDateTimeFormats } from '../../core/dates.ts';
import { tryCatch } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { log } from '../../core/log.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { setUp } from '../../database/session/setUp.ts';
import { customerFooter } from '../customerFooter.ts';
import { icons } from '../icons.ts';
import { showUnread } from '../notices.ts';
import { type Page, page, pageHeader } from '../page.ts';
import { idLabel } from '../rows.ts';
import { homeRows } from './homeRows.ts';

interface Home {
  user: string;
}

const view = ({ user }: Home) => html`
  ${pageHeader({
    title: 'Home',
    action: html`<button id="btnSettings" type="button" aria-label=${label('lbl_settings')}
        @click=${() => pageFramework.goToLeft('#settings')}>${icons.settings}</button>
      <button id="btnLogout" class="action" type="button" @click=${leaveApp}>${label('btnLogout')}</button>`,
  })}
  <div id="homeScrollWrapper" class="content">
    <p id="homeUser">${user}</p>
    <ul class="list menu">
      ${homeRows.map(
        ({ id, name, icon, isGreyed, onTap }) => html`<li>
          <button id=${id} class="row next" type="button" ?disabled=${isGreyed?.()} @click=${onTap}>
            <span class="drawing">${icon}</span>${idLabel(name)}<span class="value"></span>
          </button>
        </li>`,
      )}
    </ul>
  </div>
  ${customerFooter()}
`;

async function leaveApp(): Promise<void> {
  logOut();
  await logOutSSO();
  pageFramework.goToLeft('#login');
}

/** Selects the date format of the user's first branch. The last case may have used another format. */
async function applyDateTimeFormats(): Promise<void> {
  const { userId, isoDateTimeFormat } = await settings.getCustomerSettings();
  if (userId !== null) selectDateTimeFormats(isoDateTimeFormat);
}

function arrive(): void {
  const { userId, userName } = currentSession.select();
  if (userId === '') {
    idleTimeout.stop();
    pageFramework.goToLeft('#login');
    return;
  }
  currentCase.close();
  homePage.change({ user: account.fullName || userName });
  // The cases on the device now match the sign-in preferences.
  setUp.change({ prefsChanged: false });
  loadListCaseView().catch(log);
  const formats = applyDateTimeFormats().catch(log);
  const isStillHere = pageFramework.thisVisit();
  const resume = async () => {
    // Wait for the user's date format. Selected later, it would replace the format of the interrupted case.
    await formats;
    const resumed = await interruptedVisit.resume(isStillHere);
    if (!resumed) return;
    if (resumed.isOpen && isStillHere()) pageFramework.goToLeft('#caseDetailList');
    void tryCatch(() => showUnread(resumed.waits));
  };
  void (interruptedVisit.hasCase() ? underOverlay(resume) : tryCatch(resume));
}

export const homePage: Page<Home> = page({
  id: 'home',
  record: { user: '' },
  view,
  arrive,
  // Clear the history, so that Back on a later page cannot return to the pages of the sign-in.
  shown: pageFramework.forgetHistory,
});
