/** Draws an item in a list. The catalog number and the lot come first, because people read them aloud. */
import { html, nothing, type TemplateResult } from 'lit-html';
import type { UnitFaults } from '../../bl/case/rfidCheck.ts';
import { tryCatch } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { decimalTohexdecimal } from '../../core/text.ts';
import type { UsageLine } from '../../database/usage/usageReads.ts';
import { nameUnit } from '../../synchronization/usage/nameUnits.ts';
import { icons } from '../icons.ts';
import { type Stepper, stepper } from '../stepper.ts';

interface ItemLine {
  readonly catalog: string;
  /** If undefined, no lot is shown. If empty, a dash is shown. */
  readonly lotCode?: string;
  readonly description?: string | null;
  /** The number of the RFID tag, in decimal digits. */
  readonly rfid?: string;
  /** The price, if the same lot is also listed with another price. */
  readonly price?: string | undefined;
  /** A word beside the catalog number. */
  readonly mark?: string | undefined;
}

const refused = (fault: string | undefined) =>
  fault ? html` <span class="mark warn">${fault}</span>` : nothing;

/** `faults` describes the values that the server has refused. */
export const itemText = (
  { catalog, lotCode, price, description, rfid, mark }: ItemLine,
  faults: UnitFaults = {},
): TemplateResult => html`
  <span><span class="item">${catalog || '\u2013'}</span>${refused(faults.catalog)}${
    mark ? html` <span class="mark on">${mark}</span>` : nothing
  }</span>
  ${
    lotCode === undefined
      ? nothing
      : html`<span>${label('lbl_lot_code')} ${lotCode || '\u2013'}${refused(faults.lotCode)}</span>`
  }
  ${price ? html`<span>${label('lbl_unit_actual_price')} ${price}</span>` : nothing}
  ${description ? html`<span class="quiet">${description}</span>` : nothing}
  ${
    rfid
      ? html`<span class="quiet">${label('lbl_rfid_decimal')}: ${rfid}${refused(faults.rfid)}</span>
          <span class="quiet">${label('lbl_rfid_hex')}: ${decimalTohexdecimal(rfid)}</span>`
      : nothing
  }
`;

interface ItemButton extends ItemLine {
  /** True if the item is a single unit that was already added. */
  readonly isTaken: boolean;
  /** The number of units of this item in the cart. */
  readonly units: number;
  readonly onTap: () => unknown;
  readonly onInfo: () => unknown;
}

/** Returns the values that a page shows for a usage line. */
export const itemOfLine = ({
  catalog,
  lotCode,
  description,
  catalogDescription,
  rfid,
}: UsageLine): ItemLine => ({
  catalog: catalog.toUpperCase(),
  lotCode: (lotCode ?? '').toUpperCase(),
  description: description || catalogDescription || '',
  rfid,
});

/** Returns the catalog number and the lot, for example "VPK-F01, L77". */
export const nameItem = (line: UsageLine): string => nameUnit(itemOfLine(line));

const infoButton = (catalog: string, onInfo: () => unknown) =>
  html`<button class="icon" type="button" aria-label="${label('lbl_description')} ${catalog}"
    @click=${() => tryCatch(onInfo)}>${icons.info}</button>`;

/** A tap on the item adds it to the cart. */
export const itemButton = ({
  isTaken,
  units,
  onTap,
  onInfo,
  ...item
}: ItemButton): TemplateResult => html`<li class="line">
  <button class="itemText" type="button" ?disabled=${isTaken} @click=${() => tryCatch(onTap)}>${itemText(item)}</button>
  ${isTaken || units > 0 ? html`<span class="mark on">${isTaken ? '\u2713' : `\u00D7${units}`}</span>` : nothing}
  ${infoButton(item.catalog, onInfo)}
</li>`;

interface HeldItem extends ItemLine {
  readonly faults?: UnitFaults;
  readonly quantity: number;
  readonly isSelected: boolean;
  readonly onSelect: () => unknown;
  /** Changes the quantity of the selected item. Undefined if the quantity is fixed. */
  readonly stepper?: Stepper | undefined;
  readonly deleteId?: string;
  /** Undefined if the item cannot be deleted. */
  readonly onDelete?: (() => unknown) | undefined;
  readonly onInfo: () => unknown;
}

/** A tap shows the buttons that change the quantity, and another tap hides these buttons. */
export function heldItem(held: HeldItem): TemplateResult {
  const { faults, quantity, isSelected, onSelect, deleteId, onDelete, onInfo, ...item } = held;
  const steps = isSelected && held.stepper;
  return html`<li class="line ${isSelected ? 'selected' : ''}" role="listitem">
    <button class="itemText" type="button" aria-pressed=${isSelected} @click=${onSelect}
      >${itemText(item, faults)}</button>
    <span class="lineTools">
      ${steps ? stepper(steps) : html`<output>\u00D7${quantity}</output>`}
      ${
        onDelete
          ? html`<button id=${deleteId ?? nothing} class="icon" type="button"
              aria-label="${label('lbl_delete')} ${item.catalog}" @click=${() => tryCatch(onDelete)}
              >${icons.trash}</button>`
          : nothing
      }
      ${steps ? nothing : infoButton(item.catalog, onInfo)}
    </span>
  </li>`;
}
