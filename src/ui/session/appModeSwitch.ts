/** The switch between working on line and off line. It stands on more than one page, and all show the same. */
import { html } from 'lit-html';
import { handleOnlineOfflineSwitch } from '../../bl/session/signInPreferences.ts';
import { setUp } from '../../database/session/setUp.ts';
import { showPreferences } from './preferenceSummary.ts';

export function showAppMode(): void {
  const isOffLine = setUp.get()?.appMode === 'offLine';
  for (const half of document.querySelectorAll('.btnOffline, .btnOnline')) {
    const isActive = half.classList.contains('btnOffline') === isOffLine;
    half.classList.toggle('activeSwitch', isActive);
    half.classList.toggle('inactiveSwitch', !isActive);
    half.setAttribute('aria-pressed', String(isActive));
  }
}

function turnOver(): void {
  handleOnlineOfflineSwitch();
  showAppMode();
  showPreferences();
}

export const appModeSwitch = html`<span class="halves">
  <button class="btnOffline" type="button" @click=${turnOver}><span class="lbl_offline">Off-line</span></button>
  <button class="btnOnline" type="button" @click=${turnOver}><span class="lbl_online">On-line</span></button>
</span>`;
