/** The home page, on which every sign-in ends. */
import { html } from 'lit-html';
import { idleTimeout } from '../../bl/idleTimeout.ts';
import { logOut } from '../../bl/logOut.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { currentSession } from '../../database/localStorage/currentSession.ts';
import { setUp } from '../../database/localStorage/setUp.ts';
import { onTap, type Page, pageHeader, type Screen } from '../page.ts';

const homePage: Page = {
  id: 'home',
  markup: html`
    ${pageHeader({
      title: html`Home`,
      action: html`<button id="btnLogout" class="action" type="button">Log out</button>`,
    })}
    <div id="homeScrollWrapper" class="content"></div>
  `,
};

function setupHandlersForHome(): void {
  onTap('btnLogout', () => {
    logOut();
    pageFramework.goToLeft('#login');
  });
  pageFramework.onPageStart('home', (direction) => {
    if (direction === 'out') return;
    if (currentSession.select().userId === '') {
      idleTimeout.stop();
      pageFramework.goToLeft('#login');
      return;
    }
    // The cases on the device are those of the preferences from here on.
    if (setUp.get()) setUp.change({ prefsChanged: false });
  });
}

export const homeScreen: Screen = { pages: [homePage], setUp: setupHandlersForHome };
