/** A page that shows all details of one item from a list. Nothing can be changed there. */
import { html, nothing } from 'lit-html';
import type { OpenCase } from '../../bl/case/openCase.ts';
import { decimalTohexdecimal } from '../../core/text.ts';
import { casePage } from '../case/casePage.ts';
import { classLabel, valueRow } from '../rows.ts';

export interface ItemDetails {
  readonly catalog: string;
  readonly description: string;
  // The row of an undefined value is not shown. The row of an empty text is shown without a value.
  readonly lotCode?: string;
  readonly kitName?: string;
  readonly available?: number;
  /** The number of the RFID tag in decimal digits. */
  readonly rfid?: string;
}

const row = (key: string, value: unknown) =>
  value === undefined ? nothing : valueRow({ name: classLabel(key), value });

export const itemDetailPage = casePage({
  id: 'caseDetailList_usage_item_detail',
  record: { item: { catalog: '', description: '' } as ItemDetails },
  backId: 'backBtnUsageItemDetail',
  body: (
    _,
    { item: { catalog, lotCode, description, rfid, kitName, available } },
  ) => html`<div class="content">
    <ul class="list">
      ${row('lbl_catalog_number', catalog)} ${row('lbl_lot_code', lotCode)} ${row('lbl_description', description)}
      ${rfid ? [row('lbl_rfid_decimal', rfid), row('lbl_rfid_hex', decimalTohexdecimal(rfid))] : nothing}
      ${row('lbl_kit_name', kitName)} ${row('lbl_available', available)}
    </ul>
  </div>`,
});

export const showItemDetails = (openCase: OpenCase, item: ItemDetails): void =>
  itemDetailPage.open(openCase, { item });
