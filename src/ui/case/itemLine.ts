/**
 * An item in a list: number and lot are read aloud in the theatre, so they are what one sees first. A tag is named only
 * where there is one.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import type { UnitFaults } from '../../bl/case/rfidCheck.ts';
import { tryCatch } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { decimalTohexdecimal } from '../../core/text.ts';
import type { UsageLine } from '../../database/usage/usageReads.ts';
import { icons } from '../icons.ts';

interface ItemLine {
  readonly catalog: string;
  /** Left out where an item is shown without its lot. */
  readonly lotCode?: string;
  readonly description?: string;
  /** In decimal digits. */
  readonly rfid?: string;
}

const refused = (fault: string | undefined) =>
  fault ? html` <span class="mark warn">${fault}</span>` : nothing;

/** What the server refuses in an item stands beside the value. */
export const itemText = (
  { catalog, lotCode, description, rfid }: ItemLine,
  faults: UnitFaults = {},
): TemplateResult => html`
  <span><span class="item">${catalog || '\u2013'}</span>${refused(faults.catalog)}</span>
  ${
    lotCode === undefined
      ? nothing
      : html`<span>${label('lbl_lot_code')} ${lotCode || '\u2013'}${refused(faults.lotCode)}</span>`
  }
  ${description ? html`<span class="quiet">${description}</span>` : nothing}
  ${
    rfid
      ? html`<span class="quiet">${label('lbl_rfid_decimal')}: ${rfid}${refused(faults.rfid)}</span>
          <span class="quiet">${label('lbl_rfid_hex')}: ${decimalTohexdecimal(rfid)}</span>`
      : nothing
  }
`;

interface ItemButton extends ItemLine {
  /** There is no second one. */
  readonly isTaken: boolean;
  readonly onTap: () => unknown;
  readonly onInfo: () => unknown;
}

/** What one line of a case's usage shows of its item. */
export const itemOfLine = ({ catalog, lotCode, description, rfid }: UsageLine): ItemLine => ({
  catalog: catalog.toUpperCase(),
  lotCode: (lotCode ?? '').toUpperCase(),
  description: description ?? '',
  rfid,
});

/** A tap takes the item; the button beside it tells more. */
export const itemButton = ({
  isTaken,
  onTap,
  onInfo,
  ...item
}: ItemButton): TemplateResult => html`<li class="line">
  <button class="itemText" type="button" ?disabled=${isTaken} @click=${() => tryCatch(onTap)}>${itemText(item)}</button>
  ${isTaken ? html`<span class="mark on">\u2713</span>` : nothing}
  <button class="icon" type="button" aria-label="${label('lbl_description')} ${item.catalog}"
    @click=${() => tryCatch(onInfo)}>${icons.info}</button>
</li>`;
