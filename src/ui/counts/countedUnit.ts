/** Draws a counted unit in a list, and chooses the sound for its expiry date. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { readExpiry } from '../../bl/counts/expiry.ts';
import { app } from '../../bl/settings/app.ts';
import { tryCatch } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import type { CountedUnit } from '../../database/counts/countTable.ts';
import type { ScannedUnit } from '../../database/counts/inventoryCountWarehouse.ts';
import type { Sound } from '../../platform/sounds.ts';
import { itemText } from '../case/itemLine.ts';

const marks = {
  0: { key: 'lbl_no', look: '' },
  1: { key: 'lbl_yes', look: 'done' },
  2: { key: 'lbl_error', look: 'warn' },
} as const;

export const committedText = ({ committedToServer }: CountedUnit): string =>
  label(marks[committedToServer].key);

const sounds = {
  expired: 'audio/beep-expired.wav',
  warning: 'audio/beep-warning.wav',
  good: 'audio/beep-success.wav',
} as const;

const expiryOf = (expirationDate = '') =>
  readExpiry(expirationDate, Number(app.customerSettings.advanceExpirationCutoff));

/** Draws the expiry date, whether the server has the unit, and a warning if the unit has expired or soon expires. */
function unitMarks(unit: CountedUnit & Partial<ScannedUnit>): TemplateResult {
  const expiry = expiryOf(unit.expirationDate);
  const { look } = marks[unit.committedToServer];
  return html`
    ${expiry ? html`<span>${label('lbl_expiration_date')} ${expiry.date.format('MM/DD/YYYY')}</span>` : nothing}
    <span>
      <span class="mark ${look}">${label('lbl_committed')}: ${committedText(unit)}</span>
      ${
        expiry && expiry.state !== 'good'
          ? html`<span class="mark ${expiry.state}"
              >${label(expiry.state === 'expired' ? 'msgExpired' : 'msgWarning')} ${expiry.days}</span>`
          : nothing
      }
    </span>
  `;
}

export const unitRow = (unit: CountedUnit & Partial<ScannedUnit>, onTap: () => unknown): TemplateResult =>
  html`<li class="counted ${marks[unit.committedToServer].look}">
    <button class="line" type="button" @click=${() => tryCatch(onTap)}>
      <span class="itemText">${itemText(unit)}${unitMarks(unit)}</span>
    </button>
  </li>`;

/** Returns undefined if the unit has no expiry date. */
export function expirySound(expirationDate: string): Sound | undefined {
  const expiry = expiryOf(expirationDate);
  return expiry && sounds[expiry.state];
}
