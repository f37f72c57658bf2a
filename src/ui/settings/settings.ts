/** The settings page: the account, ways to bring this device up to date, and the sign-in preferences. */
import { html } from 'lit-html';
import { account } from '../../bl/session/account.ts';
import { askToResetRestart } from '../../bl/session/resetRestart.ts';
import { caseSyncChoice } from '../../bl/sync/caseSyncChoice.ts';
import { updateLanguage, updateLocalDatabase } from '../../bl/sync/updateData.ts';
import { underOverlay } from '../../core/background.ts';
import { showError } from '../../core/dialogs.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { manualDownload } from '../../database/sync/manualDownload.ts';
import { openInBrowser } from '../../platform/browser.ts';
import { applyLabels } from '../applyLabels.ts';
import { element, input, onTap, type Page, pageHeader, type Screen } from '../page.ts';
import { appModeSwitch, showAppMode } from '../session/appModeSwitch.ts';
import { setupCaseSyncSwitch, showCaseSync } from '../session/caseSyncSwitch.ts';
import { showPreferences } from '../session/preferenceSummary.ts';
import { localDataPage, setupHandlersForLocalData } from '../sync/localData.ts';

const settingsPage: Page = {
  id: 'settings',
  markup: html`
    ${pageHeader({ title: html`<span class="lbl_settings">Settings</span>`, back: 'backBtnSettings' })}
    <div id="settingsScrollWrapper" class="content">
      <h2 id="lbl_user_account">User Account</h2>
      <ul class="list">
        <li class="row">
          <span id="lbl_partner_customer_key">Customer</span><span id="lblSettingsCustomer" class="value"></span>
        </li>
        <li class="row">
          <span class="lbl_user_name">User Name</span><span id="lblSettingsUserName" class="value"></span>
        </li>
        <li>
          <button id="lnkResetPassword" class="row next" type="button">
            <span id="lbl_reset_password">Reset Password</span><span class="value"></span>
          </button>
        </li>
      </ul>
      <h2 id="lbl_app_resets">App Resets</h2>
      <ul class="list">
        <li>
          <button id="btnSettingsLocalStorage" class="row next" type="button">
            <span id="lbl_local_database">Manage Local Database</span><span class="value"></span>
          </button>
        </li>
        <li>
          <button id="btn_reset_lang" class="row" type="button">
            <span id="lbl_update_language">Update Language</span>
          </button>
        </li>
        <li>
          <button id="lnkSettingsResetEverythingThenSync" class="row" type="button">
            <span id="lbl_update_local_database">Update Local Database</span>
          </button>
        </li>
        <li>
          <button id="lnkSettingsResetEverythingThenReboot" class="row danger" type="button">
            <span class="lbl_reset_everything_then_reboot">Reset Everything and Restart</span>
          </button>
        </li>
      </ul>
      <h2 id="lbl_settings_options">Options</h2>
      <ul class="list">
        <li class="row"><span class="lbl_app_mode">App Mode</span><span class="value"></span>${appModeSwitch}</li>
      </ul>
      <h2 id="lbl_signin_preference">Sign In Preferences</h2>
      <ul class="list">
        <li>
          <button id="btnSetUp_Setting" class="row next" type="button">
            <span class="lbl_preferences">Preferences</span><span id="preferenceSelections_Setting" class="value"></span>
          </button>
        </li>
        <li id="divCheckmark_Setting">
          <label class="row">
            <span>Case Sync</span><span class="value"></span>
            <input id="myonoffswitch_Setting" type="checkbox" role="switch" checked />
          </label>
        </li>
      </ul>
    </div>
  `,
};

/** The next sign-in begins with Case Sync, which only the user can take away, and only here and there. */
function changeSettingPreference(): void {
  caseSyncChoice.isOn = true;
  showCaseSync('myonoffswitch_Setting');
  element('divCheckmark_Setting').classList.toggle('disabledAppMode', caseSyncChoice.isGreyed);
}

function showRecords(): void {
  const { customer, userName } = currentSession.select();
  element('lblSettingsCustomer').textContent = customer;
  element('lblSettingsUserName').textContent = userName;
  // Only a sign-in on line tells where the customer's users set their passwords.
  element('lnkResetPassword').classList.toggle('disabledAppMode', account.resetPasswordURL === '');
  showAppMode();
  showPreferences();
  changeSettingPreference();
}

async function resetLanguage(): Promise<void> {
  await updateLanguage(input('txtUserName').value, input('txtPassword').value);
  applyLabels();
  pageFramework.goToRight('#home');
}

async function resetThenSync(): Promise<void> {
  await updateLocalDatabase();
  pageFramework.goToLeft('#loadingCaseFromTheServer');
}

function openLocalData(): void {
  manualDownload.set(true);
  pageFramework.goToLeft('#settings_localStorage_info');
}

function setupHandlersForSettings(): void {
  onTap('backBtnSettings', () => pageFramework.goToRight('#home'));
  onTap('lnkResetPassword', () => openInBrowser(account.resetPasswordURL));
  onTap('btnSettingsLocalStorage', openLocalData);
  onTap('btn_reset_lang', () => void underOverlay(resetLanguage));
  onTap('lnkSettingsResetEverythingThenSync', () => void underOverlay(resetThenSync));
  onTap('lnkSettingsResetEverythingThenReboot', () => void askToResetRestart().catch(showError));
  onTap('btnSetUp_Setting', () => pageFramework.goToLeft('#setUp'));
  setupCaseSyncSwitch('myonoffswitch_Setting');
  pageFramework.onPageStart('settings', (direction) => direction === 'in' && showRecords());
  setupHandlersForLocalData();
}

export const settingsScreen: Screen = {
  pages: [settingsPage, localDataPage],
  setUp: setupHandlersForSettings,
};
