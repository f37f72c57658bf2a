/** The switch between on-line and off-line mode. It has two halves, and a tap on either half changes the mode. */
import { html, type TemplateResult } from 'lit-html';
import { handleOnlineOfflineSwitch } from '../../bl/session/signInPreferences.ts';
import type { Preferences } from '../../database/session/setUp.ts';
import { classLabel } from '../rows.ts';

const halves = [
  { mode: 'offLine', name: 'btnOffline', label: 'lbl_offline' },
  { mode: 'onLine', name: 'btnOnline', label: 'lbl_online' },
] as const;

/** `draw` draws the page again after each change. */
export function appModeRow(appMode: Preferences['appMode'], draw: () => void): TemplateResult {
  const turnOver = () => {
    handleOnlineOfflineSwitch();
    draw();
  };
  return html`<li class="row">
    ${classLabel('lbl_app_mode')}<span class="value"></span>
    <span class="halves">
      ${halves.map(
        ({
          mode,
          name,
          label,
        }) => html`<button class="${name} ${mode === appMode ? 'activeSwitch' : 'inactiveSwitch'}"
          type="button" aria-pressed=${mode === appMode} @click=${turnOver}>${classLabel(label)}</button>`,
      )}
    </span>
  </li>`;
}
