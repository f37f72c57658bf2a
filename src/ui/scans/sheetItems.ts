/** Shows the items that were found on a sticker sheet, so that the user can check them before they are added. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { groupCatalogLotcode, type StickerEntry, type StickerGroups } from '../../bl/scans/stickers.ts';
import { tryCatch } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import type { ScanSettings } from '../../external/barcodes.ts';
import type { FoundCode } from '../../external/reader/findings.ts';
import { icons } from '../icons.ts';
import { popup } from '../popup.ts';
import { switchRow } from '../rows.ts';
import { slider } from '../slider.ts';

interface SheetItems extends StickerGroups {
  readonly proximity: number;
  readonly counts: readonly string[];
  readonly addsPicture: boolean;
}

/** True if the user wants to add the picture to the case. The choice is kept for the next sheet. */
let wantsPicture = true;

function count({ entries }: StickerGroups): string[] {
  const rfids = entries.filter(({ texts }) => texts.rfid).length;
  const pairs = entries.filter(({ lotCode }) => lotCode).length;
  return [
    `${label('msgCatalogLotCode')}: ${pairs}`,
    `${label('msgCatalogOnly')}: ${entries.length - pairs - rfids}`,
    `${label('msgRFIDOnly')}: ${rfids}`,
  ];
}

const nameItems = ({ entries }: StickerGroups): string | undefined =>
  entries
    .map(({ texts, catalog, lotCode }) => [catalog || texts.rfid, lotCode].filter(Boolean).join(', '))
    .join('; ') || undefined;

const row = ({ texts, catalog, lotCode }: StickerEntry, onRemove: () => void): TemplateResult => html`<li>
  <span>${catalog || texts.rfid}<br />${lotCode}</span>
  <button class="icon" type="button" aria-label="${label('lbl_delete')} ${catalog || texts.rfid} ${lotCode}"
    @click=${onRemove}>${icons.trash}</button>
</li>`;

/** Lets the user remove wrong items. Returns undefined if the user cancels. */
export async function confirmSheetItems(
  codes: readonly FoundCode[],
  settings: ScanSettings,
  canAddPicture: boolean,
): Promise<{ readonly entries: readonly StickerEntry[]; readonly addsPicture: boolean } | undefined> {
  const first = 100;
  const groups = await groupCatalogLotcode(codes, first, settings);
  const record: SheetItems = {
    ...groups,
    proximity: first,
    counts: count(groups),
    addsPicture: canAddPicture && wantsPicture,
  };
  const regroup = async (proximity: number, change: (values: Partial<SheetItems>) => void) => {
    change({ proximity });
    const next = await groupCatalogLotcode(codes, proximity, settings);
    // Ignore the result if the user has moved the slider again.
    if (record.proximity === proximity) change({ ...next, counts: count(next) });
  };
  return popup<SheetItems>({
    id: 'multiBarcodeScannerResultModalId',
    title: html`<span id="multiBarCodeScannerResultHeader">${label('multiBarCodeScannerResultHeader')}</span>`,
    record,
    unsaved: nameItems,
    okId: 'btnSaveBarcodeList',
    okText: 'save',
    cancelId: 'btnCloseBarcodeListPopup',
    view: ({ entries, leftOut, proximity, counts, addsPicture }, change) => html`
      <p id="multiBarCodeScannerResultGroup">${label('multiBarCodeScannerResultGroup')}</p>
      ${slider({
        id: 'groupingSlider',
        name: label('lbl_proximity_text'),
        value: proximity,
        from: 0,
        to: 200,
        step: 10,
        onChange: (value) => tryCatch(() => regroup(value, change)),
      })}
      <h3 id="lblGroupBarcodeListHeader">${label('lblGroupBarcodeListHeader')}</h3>
      <p id="lblGroupBarcodeList">${counts.join('\n')}</p>
      ${leftOut.length > 0 ? html`<p class="leftOut">${leftOut.join('\n')}</p>` : nothing}
      <ul id="multiBarcodeScannerUl">
        ${entries.map((entry) => row(entry, () => change({ entries: entries.filter((one) => one !== entry) })))}
      </ul>
      <ul>
        ${switchRow({
          id: 'uploadImageMBScanning',
          name: label('uploadImageMBScanning'),
          isOn: addsPicture,
          isGreyed: !canAddPicture,
          onTurn(isOn) {
            wantsPicture = isOn;
            change({ addsPicture: isOn });
          },
        })}
      </ul>
    `,
  });
}
