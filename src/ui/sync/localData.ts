/**
 * What the device holds of the server's data, list by list, with both counts. The page works by itself: when it is
 * shown, it downloads every list that differs. The user can mark more.
 */
import './localData.css';
import { html, nothing } from 'lit-html';
import { isOnline } from '../../bl/connectivity.ts';
import { onScreen } from '../../bl/onScreen.ts';
import { compareCounts } from '../../bl/sync/compareCounts.ts';
import { downloader } from '../../bl/sync/downloader.ts';
import { downloadList } from '../../bl/sync/downloadList.ts';
import { errorAlert, showError } from '../../core/dialogs.ts';
import { message } from '../../core/messages.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { manualDownload } from '../../database/sync/manualDownload.ts';
import { applyLabels } from '../applyLabels.ts';
import { icons } from '../icons.ts';
import { element, onTap, type Page, pageHeader } from '../page.ts';
import { localDataRows } from './localDataRows.ts';

const page = 'settings_localStorage_info';

export const localDataPage: Page = {
  id: page,
  markup: html`
    ${pageHeader({
      title: html`<span class="lbl_settings">Settings</span>`,
      back: 'backBtnSettings_localStorage_info',
    })}
    <div id="localStorageInfoScrollWrapper" class="content">
      <div class="retrieved">
        <h2 id="lbl_retrieved_from_server">Retrieved from Server</h2>
        <button id="btnSettingsDownloadSelected" class="icon" type="button" aria-label="Download the marked lists">
          ${icons.sync}
        </button>
      </div>
      <ul class="list">
        ${localDataRows.map(
          ([id, name, counts]) => html`<li>
            <button id=${id} class="row dataItem" type="button" @click=${() => dataItemClick(id)}>
              ${name}<span class="value"></span>
              <small id=${counts ?? nothing}><span class="count"></span><span class="total"></span></small>
              <span class="state" aria-hidden="true"></span>
            </button>
          </li>`,
        )}
        <li class="row hint" id="lbl_highlight_instructions">
          Tap field to highlight for update, tap again to de-select. You may highlight multiple fields.
        </li>
      </ul>
    </div>
  `,
};

function show(): void {
  for (const [id] of localDataRows) {
    const { isMarked, state, local, total } = downloadList.get(id);
    const row = element(id);
    row.classList.toggle('listItemSelected', isMarked);
    row.setAttribute('aria-pressed', String(isMarked));
    row.dataset.state = state;
    const [count, ofServer] = row.querySelectorAll('.count, .total');
    // The language is always one.
    if (count) count.textContent = id === 'downloadLanguage' ? '1' : String(local ?? '');
    if (ofServer) ofServer.textContent = total === undefined ? '' : `/${total}`;
  }
  const isBusy = downloadList.isComparing || downloadList.isDownloading;
  element('btnSettingsDownloadSelected').classList.toggle('spinning', isBusy);
}

let backTarget: string | undefined;

/** Lets the user see that all lists are there. */
const endPause = 1000;

/** All rows that the user sees may look well, while one further down has not come. */
function showMarkedRow(): void {
  const [first] = downloadList.marked;
  if (first) element(first).scrollIntoView({ block: 'center', behavior: 'smooth' });
}

async function downloadMarked(): Promise<void> {
  const isHere = pageFramework.thisVisit();
  const outcome = await downloader.download(downloadList.marked, (error) => {
    if (isHere()) void showError(error);
  });
  if (outcome !== 'complete') {
    if (isHere()) showMarkedRow();
    return;
  }
  await new Promise((resolve) => setTimeout(resolve, endPause));
  // Meanwhile the user may have left, or begun another download.
  if (!isHere() || downloadList.isDownloading) return;
  pageFramework.goToRight(manualDownload.isOn() ? '#settings' : '#home');
}

async function downloadSelected(): Promise<void> {
  if (!isOnline()) void errorAlert(1089, message('msgOfflineRefresh'));
  // The comparison itself ends with the download of what is marked.
  else if (!downloadList.isComparing) await downloadMarked();
}

async function downloadDifferent(): Promise<void> {
  const isHere = pageFramework.thisVisit();
  try {
    await downloader.settled();
    if (await compareCounts(isHere)) await downloadMarked();
  } catch (error) {
    if (isHere()) void showError(error);
  }
}

function dataItemClick(id: string): void {
  manualDownload.set(true);
  downloadList.change(id, { isMarked: !downloadList.get(id).isMarked });
}

function leave(): void {
  if (downloadList.isDownloading) {
    void errorAlert(2008, message('msgCancellingRefresh'));
    return;
  }
  downloader.cleanup();
  if (backTarget) pageFramework.goToRight(`#${backTarget}`);
  else pageFramework.goBack();
}

const allLists = localDataRows.map(([id]) => id);

/** The ways here that a sign-in takes; `target` is the page to which Back then leads. */
export const settingsScr = {
  /** A user who is new to this device needs every list. */
  resetAll(target: string): void {
    backTarget = target;
    pageFramework.goToLeft(`#${page}`);
    downloadList.change(allLists, { isMarked: true, local: undefined });
  },

  /**
   * An earlier download was cut off. No count tells whether some lists came, nor whether the server has changed a
   * case; and this sign-in refreshes the cases nowhere else.
   */
  unsuccessful(target: string): void {
    void errorAlert(1146, message('msgErrorDownloadUnfinished'));
    backTarget = target;
    pageFramework.goToLeft(`#${page}`);
    const alwaysMarked = [
      'downloadItemCases',
      'downloadItemKits',
      'downloadItemManufacturerInfo',
      'downloadLanguage',
      'downloadItemUserPreferences',
    ];
    downloadList.change(alwaysMarked, { isMarked: true });
  },
};

export function setupHandlersForLocalData(): void {
  onScreen.showDownloads = show;
  onScreen.showLabels = applyLabels;
  onTap('btnSettingsDownloadSelected', () => void downloadSelected().catch(showError));
  onTap('backBtnSettings_localStorage_info', leave);
  pageFramework.onPageStart(page, (direction) => {
    if (!downloadList.isDownloading) downloadList.change(allLists, { isMarked: false, state: 'idle' });
    if (direction === 'out') {
      backTarget = undefined;
      return;
    }
    void downloadDifferent();
  });
  show();
}
