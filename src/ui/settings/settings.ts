/** The settings page: the account, updates of the data on this device, and the sign-in preferences. */
import { html } from 'lit-html';
import { account } from '../../bl/session/account.ts';
import { showLabels } from '../../bl/session/languages.ts';
import { caseSyncChoice } from '../../bl/sync/caseSyncChoice.ts';
import { updateLanguage, updateLocalDatabase } from '../../bl/sync/updateData.ts';
import { underOverlay } from '../../core/background.ts';
import { label } from '../../core/labels.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import {
  defaultPreferences,
  type Preferences,
  setUp,
  summarisePreferences,
} from '../../database/session/setUp.ts';
import { manualDownload } from '../../database/sync/manualDownload.ts';
import { openInBrowser } from '../../platform/browser.ts';
import { type Page, page, pageHeader } from '../page.ts';
import { classLabel, idLabel, tapRow } from '../rows.ts';
import { appModeRow } from '../session/appModeSwitch.ts';
import { askToResetRestart } from '../session/askToResetRestart.ts';
import { caseSyncRow } from '../session/caseSyncSwitch.ts';
import { parseMethodName } from './scannerParsing.ts';

interface Settings {
  customer: string;
  userName: string;
  /** The address for resetting the password. Empty after an off-line sign-in. */
  resetPasswordURL: string;
  preferences: Preferences;
}

const view = ({ customer, userName, resetPasswordURL, preferences }: Settings) => html`
  ${pageHeader({
    title: classLabel('lbl_settings'),
    back: { id: 'backBtnSettings', onTap: () => pageFramework.goToRight('#home') },
  })}
  <div id="settingsScrollWrapper" class="content">
    <h2 id="lbl_user_account">${label('lbl_user_account')}</h2>
    <ul class="list">
      <li class="row">
        ${idLabel('lbl_partner_customer_key')}<span id="lblSettingsCustomer" class="value">${customer}</span>
      </li>
      <li class="row">
        ${classLabel('lbl_user_name')}<span id="lblSettingsUserName" class="value">${userName}</span>
      </li>
      ${tapRow({
        id: 'lnkResetPassword',
        name: idLabel('lbl_reset_password'),
        kind: 'next',
        isGreyed: resetPasswordURL === '',
        onTap: () => openInBrowser(resetPasswordURL),
      })}
    </ul>
    <h2 id="lbl_app_resets">${label('lbl_app_resets')}</h2>
    <ul class="list">
      ${tapRow({
        id: 'btnSettingsLocalStorage',
        name: idLabel('lbl_local_database'),
        kind: 'next',
        onTap: openLocalData,
      })}
      ${tapRow({
        id: 'btn_reset_lang',
        name: idLabel('lbl_update_language'),
        onTap: () => underOverlay(resetLanguage),
      })}
      ${tapRow({
        id: 'lnkSettingsResetEverythingThenSync',
        name: idLabel('lbl_update_local_database'),
        onTap: () => underOverlay(resetThenSync),
      })}
      ${tapRow({
        id: 'lnkSettingsResetEverythingThenReboot',
        name: classLabel('lbl_reset_everything_then_reboot'),
        kind: 'danger',
        onTap: askToResetRestart,
      })}
    </ul>
    <h2 id="lbl_settings_options">${label('lbl_settings_options')}</h2>
    <ul class="list">
      ${tapRow({
        id: 'btnSettingsScannerParsing',
        name: idLabel('lbl_scanner_parsing'),
        value: parseMethodName(),
        valueId: 'lbScanner',
        kind: 'next',
        onTap: () => pageFramework.goToLeft('#settings_scannerParsing'),
      })}
      ${appModeRow(preferences.appMode, showRecords)}
    </ul>
    <h2 id="lbl_signin_preference">${label('lbl_signin_preference')}</h2>
    <ul class="list">
      ${tapRow({
        id: 'btnSetUp_Setting',
        name: classLabel('lbl_preferences'),
        value: summarisePreferences(preferences),
        valueId: 'preferenceSelections_Setting',
        kind: 'next',
        onTap: () => pageFramework.goToLeft('#setUp'),
      })}
      ${caseSyncRow('myonoffswitch_Setting', settingsPage.draw)}
    </ul>
  </div>
`;

function showRecords(): void {
  const { customer, userName } = currentSession.select();
  settingsPage.change({
    customer,
    userName,
    resetPasswordURL: account.resetPasswordURL,
    preferences: setUp.get() ?? defaultPreferences,
  });
}

async function resetLanguage(): Promise<void> {
  const isStillHere = pageFramework.thisVisit();
  await updateLanguage();
  showLabels();
  if (isStillHere()) pageFramework.goToRight('#home');
}

async function resetThenSync(): Promise<void> {
  const isStillHere = pageFramework.thisVisit();
  await updateLocalDatabase();
  if (isStillHere()) pageFramework.goToLeft('#loadingCaseFromTheServer');
}

function openLocalData(): void {
  manualDownload.set(true);
  pageFramework.goToLeft('#settings_localStorage_info');
}

export const settingsPage: Page<Settings> = page({
  id: 'settings',
  record: { customer: '', userName: '', resetPasswordURL: '', preferences: defaultPreferences },
  view,
  arrive() {
    // The next sign-in begins with a Case Sync, unless the user switches Case Sync off here or on the sign-in page.
    caseSyncChoice.isOn = true;
    showRecords();
  },
});
