/** The sign-in preferences: whose cases the app downloads, and whether it works on line. */
import './preferences.css';
import { html } from 'lit-html';
import { askToResetRestart } from '../../bl/session/resetRestart.ts';
import { handleDownloadSwitch, parallelDownload } from '../../bl/session/signInPreferences.ts';
import { showError } from '../../core/dialogs.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { defaultPreferences, setUp } from '../../database/session/setUp.ts';
import { input, onTap, type Page, pageHeader, type Screen } from '../page.ts';
import { aboutSetUpPage, closePanels, setupHandlersForAboutSetUp } from './aboutSetUp.ts';
import { appModeSwitch, showAppMode } from './appModeSwitch.ts';
import { showPreferences } from './preferenceSummary.ts';

const scopes = [
  { id: 'btnMine', caseDownloads: 'mine', name: html`<span id="lbl_mine">Sales Rep</span>` },
  {
    id: 'btnCoverageRep',
    caseDownloads: 'coverageRep',
    name: html`<span id="lbl_coverage_rep">Coverage Rep</span>`,
  },
  { id: 'btnBoth', caseDownloads: 'both', name: html`<span id="lbl_both">Sales Rep + Coverage Rep</span>` },
  { id: 'btnAll', caseDownloads: 'all', name: html`<span id="lbl_all">All Linked Reps</span>` },
] as const;

const setUpPage: Page = {
  id: 'setUp',
  markup: html`
    ${pageHeader({
      title: html`<span class="lbl_sign_in_preferences">Sign In Preferences</span>`,
      back: 'backBtnSetUp',
    })}
    <div id="setUpScrollWrapper" class="content">
      <ul class="list">
        <li>
          <button id="lnkAboutSetUp" class="row next" type="button">
            <span class="info" aria-hidden="true">i</span>
            <span class="lbl_sign_in_preferences_howto">How to Set Sign In Preferences</span><span class="value"></span>
          </button>
        </li>
      </ul>
      <ul class="list" role="radiogroup" aria-label="Case downloads">
        ${scopes.map(
          ({ id, name }) => html`<li id="${id}Li">
            <label class="row">${name}<span class="value"></span><input id=${id} type="radio" name="scope" /></label>
          </li>`,
        )}
      </ul>
      <ul class="list">
        <li id="parallelDownload">
          <label class="row">
            <span id="lbl_parallel_download">Parallel Loading</span><span class="value"></span>
            <input id="parallelDownloadCheck" type="checkbox" role="switch" />
          </label>
        </li>
        <li class="row"><span class="lbl_app_mode">App Mode</span><span class="value"></span>${appModeSwitch}</li>
      </ul>
      <ul class="list">
        <li>
          <button id="lnkSettingsResetEverythingThenReboot1" class="row danger" type="button">
            <span class="lbl_reset_everything_then_reboot">Reset Everything and Restart</span>
          </button>
        </li>
      </ul>
    </div>
  `,
};

function showRecord(): void {
  const { caseDownloads } = setUp.get() ?? defaultPreferences;
  for (const scope of scopes) input(scope.id).checked = scope.caseDownloads === caseDownloads;
  input('parallelDownloadCheck').checked = parallelDownload.isOn();
  showAppMode();
}

function leave(): void {
  showPreferences();
  pageFramework.goBack();
}

function setupHandlersForSetUp(): void {
  onTap('backBtnSetUp', leave);
  onTap('lnkAboutSetUp', () => pageFramework.goToLeft('#aboutSetUp'));
  // A tap on the chosen one counts too, and is no change to the browser.
  for (const { id, caseDownloads } of scopes) onTap(id, () => handleDownloadSwitch(caseDownloads));
  input('parallelDownloadCheck').onchange = () =>
    parallelDownload.set(input('parallelDownloadCheck').checked);
  onTap('lnkSettingsResetEverythingThenReboot1', () => void askToResetRestart().catch(showError));
  setupHandlersForAboutSetUp();
  pageFramework.onPageStart('setUp', (direction) => {
    if (direction === 'out') return;
    showRecord();
    closePanels();
  });
}

export const setUpScreen: Screen = { pages: [setUpPage, aboutSetUpPage], setUp: setupHandlersForSetUp };
