/** The sign-in page: the page on which the app opens, and to which it returns when nobody is signed in. */
import { html } from 'lit-html';
import { onScreen } from '../../bl/onScreen.ts';
import { customerSelect } from '../../bl/session/customerSelect.ts';
import { idleTimeout } from '../../bl/session/idleTimeout.ts';
import { handleSignIn, type StartPage } from '../../bl/session/signIn.ts';
import { checkIsSSOEnabled } from '../../bl/session/singleSignOn.ts';
import { appModeHide, caseSyncChoice } from '../../bl/sync/caseSyncChoice.ts';
import { background } from '../../core/background.ts';
import { dismissAllNotification, errorAlert, showError } from '../../core/dialogs.ts';
import { message } from '../../core/messages.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { version } from '../../core/version.ts';
import { customers } from '../../database/session/customers.ts';
import { applyLabels } from '../applyLabels.ts';
import { element, input, onTap, type Page, pageHeader, type Screen } from '../page.ts';
import { setupCaseSyncSwitch, showCaseSync } from './caseSyncSwitch.ts';
import { showPreferences } from './preferenceSummary.ts';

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
          <li id="divCheckmark">
            <label class="row">
              <span id="lbl_refresh_all_data">Case Sync</span>
              <span class="value"></span>
              <input id="myonoffswitch" type="checkbox" role="switch" checked />
            </label>
          </li>
        </ul>
        <button id="btnSignIn" class="primary" type="submit">Sign In</button>
      </form>
    </div>
    <footer><span id="lbl_version">Version</span><span id="version"> ${version}</span></footer>
  `,
};

let isPasswordShown = false;
let isSigningIn = false;
/** Since the page was shown. */
let hasFailed = false;

function showPassword(isShown: boolean): void {
  isPasswordShown = isShown;
  input('txtPassword').type = isShown ? 'text' : 'password';
  element('togglePassword').setAttribute('aria-pressed', String(isShown));
}

/** Makes the page ready for the next user. Without a customer nobody's name stands in it. */
export function startSignIn(): void {
  const customer = customerSelect.getSelectedCustomer();
  if (customer) checkIsSSOEnabled();
  else input('txtUserName').value = '';
  element('lblCustomer').textContent = customer;
  showPreferences();
  input('txtPassword').value = '';
  showPassword(false);
  idleTimeout.stop();
  caseSyncChoice.startSignIn();
  showCaseSync('myonoffswitch');
  hasFailed = false;
}

function enter(page: StartPage): void {
  applyLabels();
  pageFramework.goToLeft(`#${page}`);
}

/** Two taps are one sign-in. */
async function signIn(): Promise<void> {
  // The server may take longer than the overlay stays.
  background.show();
  if (isSigningIn) return;
  isSigningIn = true;
  const isHere = pageFramework.thisVisit();
  const [userName, password] = [input('txtUserName').value, input('txtPassword').value];
  try {
    const page = await handleSignIn({ customer: customers.getSelected(), userName, password }, hasFailed);
    if (!isHere()) return;
    if (page) enter(page);
    else if (customers.getSelected()) showPreferences();
    else startSignIn();
  } catch (error) {
    hasFailed = true;
    void showError(error);
  } finally {
    isSigningIn = false;
    background.hide();
  }
}

/** Everything that lay over the pages belongs to the user who has gone. */
function returnAfterTimeOut(number: number): void {
  dismissAllNotification();
  void errorAlert(number, message('msgAppWasInactive'));
  pageFramework.goToLeft('#login');
}

/** A user for whom the server has no labels begins anew, with the customer. Who is signed in already stays so. */
function beginAnew(): void {
  if (pageFramework.currentPage !== 'login') return;
  customers.selected('');
  startSignIn();
}

function setupHandlersForLogin(): void {
  onTap('linkToCustomer', () => pageFramework.goToLeft('#customerSelect'));
  onTap('btnSetUp', () => pageFramework.goToLeft('#setUp'));
  onTap('togglePassword', () => showPassword(!isPasswordShown));
  setupCaseSyncSwitch('myonoffswitch');
  element('loginForm').onsubmit = (event) => {
    event.preventDefault();
    void signIn();
  };
  onScreen.showTimeOut = returnAfterTimeOut;
  onScreen.askForCustomer = beginAnew;
  pageFramework.onPageStart('login', (direction) => {
    appModeHide(false);
    if (direction === 'in') startSignIn();
    else showPassword(false);
  });
}

export const loginScreen: Screen = { pages: [loginPage], setUp: setupHandlersForLogin };
