/** Reads all barcodes of a sticker sheet from a picture, which the user takes or chooses. */
import './sheetScanner.css';
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { showDialog, tryCatch } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { toastMsg } from '../../core/toastMsg.ts';
import type { FoundCode } from '../../external/reader/findings.ts';
import { openReader } from '../../external/reader/reader.ts';
import type { TileScales } from '../../external/reader/sheet.ts';
import { keepAwake } from '../../platform/keepAwake.ts';
import { hasCamera, pickPicture } from '../../platform/photoSource.ts';
import { icons } from '../icons.ts';
import { slider } from '../slider.ts';
import { explainSheetScanner } from './sheetHelp.ts';

interface ReadSheet {
  readonly codes: readonly FoundCode[];
  readonly picture: Blob;
}

const defaultScales: TileScales = { from: 0.8, to: 1.2, step: 0.2 };
/** The user's settings. Kept until the app is closed. */
let scales = defaultScales;

async function choosePicture(source: 'camera' | 'library'): Promise<Blob | undefined> {
  const isFromCamera = source === 'camera';
  if (isFromCamera && !hasCamera) throw new NumberedError(1042, message('msgCameraNotSupported'));
  const picture = await pickPicture(source);
  if (!picture && isFromCamera) throw new NumberedError(1041, message('msgPhotoUploadFailed'));
  return picture;
}

function settings(change: (next: Partial<TileScales>) => void): TemplateResult {
  const { from, to, step } = scales;
  return html`<div id="advancedSettingsContent">
    <div class="headed">
      <h3 id="imgScalingSettings">${label('imgScalingSettings')}</h3>
      <button id="advanceSettingsHelp" class="icon" type="button" aria-label=${label('advancedSettingsHelpListHeader')}
        @click=${() => tryCatch(explainSheetScanner)}>${icons.info}</button>
    </div>
    ${slider({
      id: 'imgScaleFrom',
      name: label('lbl_from_text'),
      value: from,
      from: 0.1,
      to: 1,
      step: 0.1,
      onChange: (value) => change({ from: value }),
    })}
    ${slider({
      id: 'imgScaleTo',
      name: label('lbl_to_text'),
      value: to,
      from: 0.1,
      to: 2,
      step: 0.1,
      onChange: (value) => change({ to: value }),
    })}
    ${slider({
      id: 'imgIncrement',
      name: label('lbl_increment_text'),
      value: step,
      from: 0.1,
      to: 1,
      step: 0.1,
      onChange: (value) => change({ step: value }),
    })}
    <button id="btnResetSettings" type="button" @click=${() => change(defaultScales)}>${label('btnResetSettings')}</button>
  </div>`;
}

/**
 * Asks for pictures of the sheet until a picture contains a barcode. Returns undefined if the user closes the popup.
 */
export async function scanSheet(): Promise<ReadSheet | undefined> {
  const dialog = document.createElement('dialog');
  dialog.id = 'multiBarcodeScannerModalId';
  dialog.setAttribute('aria-labelledby', 'multiBarCodeScannerHeader');
  const closed = new AbortController();
  let hasSettings = false;
  let isReading = false;
  let found: ReadSheet | undefined;

  async function read(source: 'camera' | 'library'): Promise<void> {
    const picture = await choosePicture(source);
    if (!picture || closed.signal.aborted) return;
    const reader = openReader();
    const sleep = keepAwake();
    closed.signal.addEventListener('abort', reader.close);
    isReading = true;
    draw();
    try {
      const codes = await reader.readSheet(picture, scales);
      if (codes.length > 0) found = { codes, picture };
      else toastMsg.showMsg(label('msg_no_barcode'));
    } catch (error) {
      if (closed.signal.aborted) return;
      log(error);
      toastMsg.showMsg(label('msg_time_out'));
    } finally {
      reader.close();
      sleep();
      isReading = false;
      draw();
    }
    if (found) dialog.close();
  }

  const change = (next: Partial<TileScales>) => {
    scales = { ...scales, ...next };
    draw();
  };

  const choices = () => html`
    <menu class="choices">
      <button id="btnMultiBarcodeCamera" class="primary" type="button" @click=${() => tryCatch(() => read('camera'))}
        >${label('btnMultiBarcodeCamera')}</button>
      <button id="btnMultiBarcodeUpload" type="button" @click=${() => tryCatch(() => read('library'))}
        >${label('btnMultiBarcodeUpload')}</button>
      <button id="advancedSettings" type="button" aria-expanded=${hasSettings} @click=${() => {
        hasSettings = !hasSettings;
        draw();
      }}>${label('lbl_advanced_settings')}</button>
    </menu>
    ${hasSettings ? settings(change) : nothing}`;

  function draw(): void {
    render(
      html`<form method="dialog">
        <h2 id="multiBarCodeScannerHeader">${label('multiBarCodeScannerHeader')}</h2>
        ${isReading ? html`<div class="reading" role="status"><div class="imgLoader"></div></div>` : choices()}
        <menu><button id="btnMultiBarcodeClose">${label('txt_close')}</button></menu>
      </form>`,
      dialog,
    );
  }

  draw();
  await showDialog(dialog);
  closed.abort();
  return found;
}
