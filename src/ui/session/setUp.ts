/**
 * The page for the sign-in preferences, for example whose cases the app downloads, and whether the app works on line.
 */
import './preferences.css';
import { html } from 'lit-html';
import { handleDownloadSwitch, parallelDownload } from '../../bl/session/signInPreferences.ts';
import { label } from '../../core/labels.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { defaultPreferences, type Preferences, setUp } from '../../database/session/setUp.ts';
import { type Page, page, pageHeader } from '../page.ts';
import { choiceRow, classLabel, idLabel, switchRow, tapRow } from '../rows.ts';
import { appModeRow } from './appModeSwitch.ts';
import { askToResetRestart } from './askToResetRestart.ts';

/**
 * A copy of the stored settings, for drawing only. The handlers write to the store and then call
 * `showStored`, and never change these fields directly.
 */
interface Choices {
  preferences: Preferences;
  isParallel: boolean;
}

/**
 * The rows appear in this order. `caseDownloads` is the value that is stored and compared, while
 * `id` only names the element. `as const` keeps the exact strings, so that `choose` accepts them.
 */
const scopes = [
  { id: 'btnMine', caseDownloads: 'mine', name: 'lbl_mine' },
  { id: 'btnCoverageRep', caseDownloads: 'coverageRep', name: 'lbl_coverage_rep' },
  { id: 'btnBoth', caseDownloads: 'both', name: 'lbl_both' },
  { id: 'btnAll', caseDownloads: 'all', name: 'lbl_all' },
] as const;

/**
 * Runs when the page opens and after each change, so the page shows what was really stored, not
 * what was tapped.
 */
function showStored(): void {
  // Until preferences are stored, the defaults apply. The summary on the sign-in page falls back
  // to the same defaults, so both pages agree.
  setUpPage.change({ preferences: setUp.get() ?? defaultPreferences, isParallel: parallelDownload.isOn() });
}

/**
 * The order matters: reading before writing would show the former choice. A tap on 'btnAll' passes
 * 'all', and after the reload only the row whose value equals 'all' is chosen.
 */
function choose(caseDownloads: Preferences['caseDownloads']): void {
  handleDownloadSwitch(caseDownloads);
  showStored();
}

/**
 * Draws from the record alone. The switch for parallel downloads stores its value and reloads, as
 * `choose` does, and `appModeRow` receives `showStored` to call after its own change.
 */
const view = ({ preferences, isParallel }: Choices) => html`
  ${pageHeader({
    title: classLabel('lbl_sign_in_preferences'),
    back: { id: 'backBtnSetUp', onTap: pageFramework.goBack },
  })}
  <div id="setUpScrollWrapper" class="content">
    <ul class="list">
      ${tapRow({
        id: 'lnkAboutSetUp',
        name: html`<span class="info" aria-hidden="true">i</span>${classLabel('lbl_sign_in_preferences_howto')}`,
        kind: 'next',
        onTap: () => pageFramework.goToLeft('#aboutSetUp'),
      })}
    </ul>
    <ul class="list" role="radiogroup" aria-label=${label('lbl_rep_type')}>
      ${scopes.map(({ id, caseDownloads, name }) =>
        choiceRow({
          id,
          group: 'scope',
          name: idLabel(name),
          isChosen: preferences.caseDownloads === caseDownloads,
          onChoose: () => choose(caseDownloads),
        }),
      )}
    </ul>
    <ul class="list">
      ${switchRow({
        id: 'parallelDownloadCheck',
        name: idLabel('lbl_parallel_download'),
        isOn: isParallel,
        onTurn(isOn) {
          parallelDownload.set(isOn);
          showStored();
        },
      })}
      ${appModeRow(preferences.appMode, showStored)}
    </ul>
    <ul class="list">
      ${tapRow({
        id: 'lnkSettingsResetEverythingThenReboot1',
        name: classLabel('lbl_reset_everything_then_reboot'),
        kind: 'danger',
        onTap: askToResetRestart,
      })}
    </ul>
  </div>
`;

/**
 * The first record only gives the view something valid to draw, because `arrive` replaces both
 * fields with the stored values each time the page opens.
 */
export const setUpPage: Page<Choices> = page({
  id: 'setUp',
  record: { preferences: defaultPreferences, isParallel: true },
  view,
  arrive: showStored,
});
