/** The sign-in page: the page on which the app opens, and to which it returns when nobody is signed in. */
import { html } from 'lit-html';
import { pageFramework } from '../../core/pageFramework.ts';
import { version } from '../../core/version.ts';
import { onTap, type Page, pageHeader, type Screen } from '../page.ts';

const loginPage: Page = {
  id: 'login',
  markup: html`
    ${pageHeader({ title: html`<span class="lbl_sign_in">Sign In</span>` })}
    <div id="loginScrollWrapper" class="content">
      <ul class="list">
        <li>
          <button id="linkToCustomer" class="row next" type="button">
            <span class="lbl_customer">Customer</span><span id="lblCustomer" class="value"></span>
          </button>
        </li>
        <li>
          <button id="btnSetUp" class="row next" type="button">
            <span class="lbl_preferences">Preferences</span><span id="preferenceSelections" class="value"></span>
          </button>
        </li>
      </ul>
      <form id="loginForm">
        <ul class="list">
          <li id="rowUserName" class="row">
            <label for="txtUserName" class="lbl_user_name">User Name</label>
            <input id="txtUserName" maxlength="25" placeholder="Username" autocapitalize="off" autocorrect="off"
              autocomplete="username" spellcheck="false" enterkeyhint="next" />
          </li>
          <li id="rowPassword" class="row">
            <label for="txtPassword" id="lbl_password">Password</label>
            <input id="txtPassword" type="password" maxlength="25" placeholder="Password"
              autocomplete="current-password" enterkeyhint="go" />
            <button id="togglePassword" class="icon" type="button" aria-label="Show password" aria-pressed="false">
              <svg id="eyeIcon" viewBox="0 0 24 24" width="24" height="24" fill="none" stroke="currentColor"
                stroke-width="1.8" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">
                <path d="M2.500 12S6 5.500 12 5.500 21.500 12 21.500 12 18 18.500 12 18.500 2.500 12 2.500 12z" />
                <circle cx="12" cy="12" r="3" />
                <path class="strike" d="m4 4 16 16" />
              </svg>
            </button>
          </li>
          <li id="divCheckmark" class="row">
            <label for="myonoffswitch" id="lbl_refresh_all_data">Case Sync</label>
            <span class="value"></span>
            <input id="myonoffswitch" type="checkbox" role="switch" checked />
          </li>
        </ul>
        <button id="btnSignIn" class="primary" type="submit">Sign In</button>
      </form>
    </div>
    <footer><span id="lbl_version">Version</span><span id="version"> ${version}</span></footer>
  `,
};

export const loginScreen: Screen = {
  pages: [loginPage],
  setUp: () => onTap('linkToCustomer', () => pageFramework.goToLeft('#customerSelect')),
};
