/** The sign-in page. The app opens this page at its start, and each time the user is signed out. */
import { html, nothing } from 'lit-html';
import { currentCase } from '../../bl/case/openCase.ts';
import { unfinishedWork } from '../../bl/case/unfinishedWork.ts';
import { onScreen } from '../../bl/onScreen.ts';
import { type Credentials, signedOnUser } from '../../bl/session/credentials.ts';
import { customerSelect } from '../../bl/session/customerSelect.ts';
import { idleTimeout } from '../../bl/session/idleTimeout.ts';
import { showLabels } from '../../bl/session/languages.ts';
import { OutdatedVersion } from '../../bl/session/newerVersion.ts';
import { signedIn } from '../../bl/session/signedIn.ts';
import { cancelSignIn, handleSignIn, type StartPage } from '../../bl/session/signIn.ts';
import {
  endIfRefused,
  handleSSOSignIn,
  isRunning,
  isSignOutOwed,
  loginSSO,
  makeUpSignOut,
  readSignOn,
  type SignOn,
  singleSignOn,
  takeSignOn,
} from '../../bl/session/singleSignOn.ts';
import { caseSyncChoice } from '../../bl/sync/caseSyncChoice.ts';
import { afterAwake } from '../../core/awakeTime.ts';
import { cover, uncoverAll } from '../../core/background.ts';
import {
  alert,
  ask,
  confirm,
  dismissAllNotification,
  errorAlert,
  isDialogOpen,
  showError,
  tryCatch,
} from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { version } from '../../core/version.ts';
import { customers } from '../../database/session/customers.ts';
import { historyLogin } from '../../database/session/historyLogin.ts';
import { newVersion } from '../../database/session/newVersion.ts';
import { defaultPreferences, setUp, summarisePreferences } from '../../database/session/setUp.ts';
import type { SignOnWindow } from '../../platform/signOnWindow.ts';
import { showCustomerLogo } from '../customerLogo.ts';
import { textField } from '../fields.ts';
import { tellOfWork } from '../notices.ts';
import { type Page, page, pageHeader } from '../page.ts';
import { classLabel, tapRow } from '../rows.ts';
import { replaceOutdated } from '../start/offerNewerVersion.ts';
import { caseSyncRow } from './caseSyncSwitch.ts';

interface SignIn {
  customer: string;
  /** A summary of the preferences, such as "SR, -0 +7, On-line". */
  preferences: string;
  userName: string;
  password: string;
  isPasswordShown: boolean;
}

const eye = html`<svg id="eyeIcon" viewBox="0 0 24 24" width="24" height="24" fill="none" stroke="currentColor"
  stroke-width="1.8" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">
  <path d="M2.500 12S6 5.500 12 5.500 21.500 12 21.500 12 18 18.500 12 18.500 2.500 12 2.500 12z" />
  <circle cx="12" cy="12" r="3" />
  <path class="strike" d="m4 4 16 16" />
</svg>`;

/**
 * A button for developers. Read the setting directly here, so that the build tool can remove the button from released
 * builds.
 */
const databaseOpener =
  import.meta.env.VITE_DEVELOPMENT === 'true'
    ? html`<button id="btnDatabase" class="plain" type="button" @click=${() => pageFramework.goToLeft('#database')}>
        Database
      </button>`
    : nothing;

const passwordRows = ({ userName, password, isPasswordShown }: SignIn) => html`
  <li id="rowUserName" class="row">
    <label for="txtUserName" class="lbl_user_name">${label('lbl_user_name')}</label>
    <input id="txtUserName" maxlength="25" autocapitalize="off" autocorrect="off"
      spellcheck="false" enterkeyhint="next" placeholder=${label('lbl_user_name')}
      ${textField({ value: userName, onType: (text) => loginPage.change({ userName: text }) })} />
  </li>
  <li id="rowPassword" class="row">
    <label for="txtPassword" id="lbl_password">${label('lbl_password')}</label>
    <input id="txtPassword" type=${isPasswordShown ? 'text' : 'password'} maxlength="25" enterkeyhint="go" placeholder=${label('lbl_password')}
      ${textField({ value: password, onType: (text) => loginPage.change({ password: text }) })} />
    <button id="togglePassword" class="icon" type="button" aria-label="Show password"
      aria-pressed=${isPasswordShown}
      @click=${() => loginPage.change({ isPasswordShown: !isPasswordShown })}>${eye}</button>
  </li>
  ${caseSyncRow('myonoffswitch', loginPage.draw)}
`;

function view(record: SignIn) {
  const { customer, preferences } = record;
  return html`
    ${pageHeader({ title: classLabel('lbl_sign_in') })}
    <div id="loginScrollWrapper" class="content">
      ${newVersion.isWithoutUser() ? html`<p class="hint">${label('msgNewVersionWithoutUser')}</p>` : nothing}
      <ul class="list">
        ${tapRow({
          id: 'linkToCustomer',
          name: classLabel('lbl_customer'),
          value: customer,
          valueId: 'lblCustomer',
          kind: 'next',
          onTap: () => pageFramework.goToLeft('#customerSelect'),
        })}
        ${tapRow({
          id: 'btnSetUp',
          name: classLabel('lbl_preferences'),
          value: preferences,
          valueId: 'preferenceSelections',
          kind: 'next',
          onTap: () => pageFramework.goToLeft('#setUp'),
        })}
      </ul>
      <form id="loginForm" @submit=${submit}>
        ${singleSignOn.current ? nothing : html`<ul class="list">${passwordRows(record)}</ul>`}
        <button id="btnSignIn" class="primary" type="submit">${label('btnSignIn')}</button>
      </form>
    </div>
    <footer>
      <span id="lbl_version">${label('lbl_version')}</span> <span id="version">${version}</span>
      ${databaseOpener}
    </footer>
  `;
}

/** True if a sign-in has failed since the page was opened. */
let hasFailed = false;

/** Prepares the page for the next sign-in. */
function startSignIn(): void {
  const customer = customerSelect.getSelectedCustomer();
  if (singleSignOn.current?.customer !== customer) singleSignOn.current = undefined;
  idleTimeout.stop();
  unfinishedWork.end();
  currentCase.close();
  signedIn.forget();
  caseSyncChoice.startSignIn();
  hasFailed = false;
  loginPage.change({
    customer,
    preferences: summarisePreferences(setUp.get() ?? defaultPreferences),
    password: '',
    isPasswordShown: false,
    ...(!customer && { userName: '' }),
  });
}

function enter(startPage: StartPage): void {
  loginPage.change({ userName: loginPage.record.userName.trim(), password: '' });
  showLabels();
  pageFramework.goToLeft(`#${startPage}`);
}

/** If the company has no sign-on page, returns the name and password in the fields. */
function enteredCredentials(): Credentials {
  const { customer, userName, password } = loginPage.record;
  const { current } = singleSignOn;
  return current ? signedOnUser(customer, current.userName) : { customer, userName, password };
}

async function signIn(): Promise<void> {
  const uncover = cover();
  const credentials = enteredCredentials();
  try {
    const startPage = await handleSignIn(credentials, confirm, hasFailed);
    if (startPage === 'login') startSignIn();
    else if (startPage) enter(startPage);
  } catch (error) {
    hasFailed = true;
    void endIfRefused(error).catch(log);
    void (error instanceof OutdatedVersion ? replaceOutdated(error) : showError(error));
  } finally {
    uncover();
  }
}

let signOnWindow: SignOnWindow | undefined;

/**
 * Signs the user in with the result of the company's sign-on page. The app stays usable meanwhile, because the sign-on
 * page may never send a result. Another tap opens the sign-on page again.
 */
async function signOn(current: SignOn): Promise<void> {
  signOnWindow?.close();
  const opened = handleSSOSignIn(current);
  signOnWindow = opened;
  const isStillHere = pageFramework.thisVisit();
  const result = await opened.result;
  if (signOnWindow === opened) signOnWindow = undefined;
  if (result === undefined) return;
  const accepted = await takeSignOn(current, result);
  if (!isStillHere()) return;
  singleSignOn.current = accepted;
  await signIn();
}

async function signOutFirst(current: SignOn): Promise<void> {
  await makeUpSignOut(current);
  await alert(message('msgFormerUserSignedOut'));
}

function submit(event: Event): void {
  event.preventDefault();
  const { current } = singleSignOn;
  if (!current || isRunning(current)) void signIn();
  else void tryCatch(() => (isSignOutOwed(current) ? signOutFirst(current) : signOn(current)));
}

/** Milliseconds until the app asks the server again how the users of the company sign in. */
const askAgainAfter = 5000;

/**
 * Asks the server whether the users of the company sign in with a password or on a sign-on page, and shows the fields
 * for that. Repeats the question until the server answers. If `isAtOnce` is true and the last sign-on is still valid,
 * signs the user in without a tap.
 */
async function checkIsSSOEnabled(customer: string, isAtOnce: boolean): Promise<void> {
  const isStillHere = pageFramework.thisVisit();
  const show = (current: SignOn | undefined) => {
    if (!isStillHere() || signOnWindow) return false;
    singleSignOn.current = current;
    loginPage.draw();
    return true;
  };
  show(await readSignOn(customer));
  try {
    if (!show(await loginSSO(customer))) return;
  } catch {
    afterAwake(askAgainAfter, () => isStillHere() && checkIsSSOEnabled(customer, false).catch(log));
  }
  showCustomerLogo();
  const { current } = singleSignOn;
  if (isAtOnce && current && isRunning(current)) await signIn();
}

export function returnToSignIn(number: number, text: string): void {
  // If the sign-in page is already open, keep its dialogs, because they belong to the next sign-in.
  if (pageFramework.currentPage !== loginPage.id) dismissAllNotification();
  uncoverAll();
  void errorAlert(number, text);
  pageFramework.goToLeft(`#${loginPage.id}`);
}

/**
 * Called if the server has no labels for the user, who then starts again by choosing a company. Does nothing on other
 * pages, because the user is already signed in there.
 */
function beginAnew(): void {
  if (pageFramework.currentPage !== 'login') return;
  customers.selected('');
  startSignIn();
}

onScreen.timedOut.listen((number) => returnToSignIn(number, message('msgAppWasInactive')));
onScreen.askForCustomer.listen(beginAnew);
onScreen.notice.listen(tellOfWork);
onScreen.question.listen(async (question, answered) => {
  // Do not ask on the sign-in page, because the question is for the user who has just signed out.
  if (pageFramework.currentPage === loginPage.id) return;
  const position = await ask(question);
  if (position >= 0) await tryCatch(() => answered(position));
});

export const loginPage: Page<SignIn> = page({
  id: 'login',
  record: { customer: '', preferences: '', userName: '', password: '', isPasswordShown: false },
  view,
  arrive() {
    // Sign the user in without a tap, unless a message says why the user was signed out, or the user has cancelled the
    // download of the cases.
    const isAtOnce = !isDialogOpen() && pageFramework.currentPage !== 'loadingCaseFromTheServer';
    startSignIn();
    showCustomerLogo();
    const { customer } = loginPage.record;
    if (customer) checkIsSSOEnabled(customer, isAtOnce).catch(log);
  },
  shown: () => onScreen.signedOut.raise(),
  leave() {
    cancelSignIn();
    signOnWindow?.close();
    signOnWindow = undefined;
    // Hide the password here, because the page is not drawn again while another page is open.
    document.getElementById('txtPassword')?.setAttribute('type', 'password');
  },
});

export function showLatestUser(): void {
  loginPage.change({ userName: historyLogin.getLatestUsername() ?? '' });
}
