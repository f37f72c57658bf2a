/** Lets the user choose how HIBC barcodes are read, and whether whole sticker sheets can be scanned. */
import { html, nothing } from 'lit-html';
import { scannerOptions } from '../../bl/scans/scannerOptions.ts';
import { app } from '../../bl/settings/app.ts';
import { label } from '../../core/labels.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import type { Modification } from '../../external/hibc.ts';
import { type Page, page, pageHeader } from '../page.ts';
import { choiceList, choiceRow, switchRow } from '../rows.ts';

const methods = ['lbl_default', 'lbl_modification_001'] as const;

export const parseMethodName = (): string => label(methods[scannerOptions.parseMethod]);

function choose(method: Modification): void {
  scannerOptions.parseMethod = method;
  pageFramework.goBack();
}

const sheetSwitch = () => html`<div id="multiBarcodeScanDiv">
  <h2>Multi Barcode Scan</h2>
  <ul id="ulMultiBarcodeScanCheck" class="list">
    ${switchRow({
      id: 'multiBarcodeScanCheckInput',
      name: 'Multi Barcode Scan (beta)',
      isOn: scannerOptions.takesSheets,
      onTurn(isOn) {
        scannerOptions.takesSheets = isOn;
        scannerParsingPage.draw();
      },
    })}
  </ul>
</div>`;

export const scannerParsingPage: Page = page({
  id: 'settings_scannerParsing',
  record: {},
  view: () => html`
    ${pageHeader({
      title: label('lbl_settings'),
      back: { id: 'backBtnSettings_scannerParsing', onTap: pageFramework.goBack },
    })}
    <div class="content">
      ${choiceList(
        'lbl_select_parse_method',
        'ulScannerParsing',
        methods.map((name, method) =>
          choiceRow({
            id: name,
            group: 'parseMethod',
            name: label(name),
            isChosen: scannerOptions.parseMethod === method,
            onChoose: () => choose(method as Modification),
          }),
        ),
      )}
      ${app.customerSettings.multiBarcodeScanEnabled ? sheetSwitch() : nothing}
    </div>
  `,
});
