/**
 * The home page: the menu from which every other screen opens, and to which they return. Each arrival closes the
 * case that was open.
 */
import './home.css';
import { html } from 'lit-html';
import { currentCase } from '../../bl/case/currentCase.ts';
import { loadListCaseView } from '../../bl/lists/pickLists.ts';
import { account } from '../../bl/session/account.ts';
import { idleTimeout } from '../../bl/session/idleTimeout.ts';
import { logOut } from '../../bl/session/logOut.ts';
import { settings } from '../../bl/settings/settings.ts';
import { selectDateTimeFormats } from '../../core/dates.ts';
import { log } from '../../core/log.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { shared } from '../../core/sharedState.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { setUp } from '../../database/session/setUp.ts';
import { customerFooter, showCustomer } from '../customerFooter.ts';
import { icons } from '../icons.ts';
import { element, onTap, type Page, pageHeader, type Screen } from '../page.ts';
import { homeRows } from './homeRows.ts';

const homePage: Page = {
  id: 'home',
  markup: html`
    ${pageHeader({
      title: html`Home`,
      action: html`<button id="btnSettings" type="button" aria-label="Settings">${icons.settings}</button>
        <button id="btnLogout" class="action" type="button">Log out</button>`,
    })}
    <div id="homeScrollWrapper" class="content">
      <p id="homeUser"></p>
      <ul class="list menu">
        ${homeRows.map(
          ({ id, label, icon, onTap }) => html`<li>
            <button id=${id} class="row next" type="button" @click=${onTap}>
              <span class="drawing">${icon}</span>${label}<span class="value"></span>
            </button>
          </li>`,
        )}
      </ul>
    </div>
    ${customerFooter}
  `,
};

/** Dates follow the user's first branch again, whichever branch the last case belonged to. */
async function applyDateTimeFormats(): Promise<void> {
  const { userId, isoDateTimeFormat } = await settings.getCustomerSettings();
  if (userId !== null) selectDateTimeFormats(isoDateTimeFormat);
}

function arrive(): void {
  currentCase.clear();
  showCustomer();
  element('homeUser').textContent = account.fullName || currentSession.select().userName;
  // The cases on the device are those of the preferences from here on.
  setUp.change({ prefsChanged: false });
  for (const refresh of [applyDateTimeFormats, loadListCaseView]) refresh().catch(log);
}

function setupHandlersForHome(): void {
  onTap('btnLogout', () => {
    logOut();
    pageFramework.goToLeft('#login');
  });
  onTap('btnSettings', () => pageFramework.goToLeft('#settings'));
  pageFramework.onPageStart('home', (direction) => {
    shared.rfidValidationStr = '';
    if (direction === 'out') return;
    if (currentSession.select().userId !== '') {
      arrive();
      return;
    }
    idleTimeout.stop();
    pageFramework.goToLeft('#login');
  });
  // What led here is over. Otherwise Back on a later page could end in the sync of a sign-in.
  pageFramework.onPageEnd('home', (direction) => direction === 'in' && pageFramework.forgetHistory());
}

export const homeScreen: Screen = { pages: [homePage], setUp: setupHandlersForHome };
