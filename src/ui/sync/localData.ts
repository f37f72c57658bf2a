/**
 * The local data page shows how many entries of each list are on the device and on the server. It downloads the lists
 * that differ, and the lists that the user selects.
 */
import './localData.css';
import { html, nothing } from 'lit-html';
import { isOnline } from '../../bl/connectivity.ts';
import { onScreen } from '../../bl/onScreen.ts';
import { compareCounts } from '../../bl/sync/compareCounts.ts';
import { downloader } from '../../bl/sync/downloader.ts';
import { downloadList, type ItemProgress } from '../../bl/sync/downloadList.ts';
import { appLanguage } from '../../core/appLanguage.ts';
import { alert, errorAlert, showError, tryCatch } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { manualDownload } from '../../database/sync/manualDownload.ts';
import type { Count } from '../../synchronization/download.ts';
import { icons } from '../icons.ts';
import { type Page, page, pageHeader } from '../page.ts';
import { classLabel } from '../rows.ts';
import { localDataRows } from './localDataRows.ts';

interface LocalData {
  lists: typeof downloadList;
  /** The page that Back opens after a sign-in. If undefined, Back opens the previous page. */
  backTarget: string | undefined;
}

function row([id, name, countsId]: (typeof localDataRows)[number], progress: Readonly<ItemProgress>) {
  const { isMarked, state, local, total } = progress;
  // The language has no count, so the page always shows 1.
  const count = id === 'downloadLanguage' ? 1 : local;
  return html`<li>
    <button id=${id} class="row dataItem ${isMarked ? 'listItemSelected' : ''}" type="button"
      aria-pressed=${isMarked} data-state=${state} @click=${() => dataItemClick(id)}>
      <span>${label(name)}</span>
      <small id=${countsId ?? nothing}><span class="count">${count}</span><span class="total">${
        total === undefined ? nothing : `/${total}`
      }</span></small>
      <span class="state" aria-hidden="true"></span>
    </button>
  </li>`;
}

const allLists = localDataRows.map(([id]) => id);

const leadingNumber = (count: Count | undefined) => Number.parseInt(String(count), 10) || 0;

/** Shows how many selected lists are still to be downloaded, and how many of their entries this download has stored. */
function whatIsLeft({ marked, isDownloading, get }: typeof downloadList) {
  if (marked.length === 0) return html`<p></p>`;
  if (!isDownloading && marked.map(get).some(({ state }) => state === 'failed')) {
    return html`<p class="failed">${message('msgListsNotLoaded', marked.length)}</p>`;
  }
  const sum = (counts: readonly (Count | undefined)[]) =>
    counts
      .reduce<number>((all, count) => all + leadingNumber(count), 0)
      .toLocaleString(appLanguage() || 'en');
  const wanted = allLists.map(get).filter(({ isMarked, state }) => isMarked || state === 'done');
  const loaded = wanted.map(({ state, local, total }) => {
    if (state === 'done') return total;
    return state === 'running' ? local : 0;
  });
  return html`<p>${message('msgListsLeft', marked.length, sum(loaded), sum(wanted.map(({ total }) => total)))}</p>`;
}

const view = ({ lists }: LocalData) => html`
  ${pageHeader({
    title: classLabel('lbl_settings'),
    back: { id: 'backBtnSettings_localStorage_info', onTap: leave },
  })}
  <div id="localStorageInfoScrollWrapper" class="content">
    <div class="retrieved">
      <h2 id="lbl_retrieved_from_server">${label('lbl_retrieved_from_server')}</h2>
      ${whatIsLeft(lists)}
      <button id="btnSettingsDownloadSelected" type="button" aria-label="Download the marked lists"
        class="icon ${lists.isComparing || lists.isDownloading ? 'spinning' : ''}"
        @click=${() => tryCatch(downloadSelected)}>${icons.sync}</button>
    </div>
    <ul class="list">
      ${localDataRows.map((one) => row(one, lists.get(one[0])))}
      <li class="row hint" id="lbl_highlight_instructions">${label('lbl_highlight_instructions')}</li>
    </ul>
  </div>
`;

/** Milliseconds for which the user can see that all lists are downloaded, before the next page opens. */
const endPause = 1000;

/** Scrolls to the first list that was not downloaded, because its row may not be visible. */
function showMarkedRow(): void {
  const [first] = downloadList.marked;
  if (first) document.getElementById(first)?.scrollIntoView({ block: 'center', behavior: 'smooth' });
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
  if (!isHere() || downloadList.isDownloading) return;
  pageFramework.goToRight(manualDownload.isOn() ? '#settings' : '#home');
}

async function downloadSelected(): Promise<void> {
  if (!isOnline()) void errorAlert(1089, message('msgOfflineRefresh'));
  // Do nothing while the lists are being compared, because the download starts afterwards anyway.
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

/** Called if the user leaves the page because the server does not answer. */
function giveUp(): void {
  const { length } = downloadList.marked;
  downloader.giveUp();
  if (length === 0) return;
  void alert(message('msgListsMissing', length, label('lbl_settings'), label('lbl_local_database')));
}

function leave(): void {
  if (!downloadList.isDownloading) downloader.cleanup();
  else if (downloader.isSilent()) giveUp();
  else {
    void errorAlert(2008, message('msgCancellingRefresh'));
    return;
  }
  const { backTarget } = localDataPage.record;
  if (backTarget) pageFramework.goToRight(`#${backTarget}`);
  else pageFramework.goBack();
}

function unmarkAll(): void {
  if (!downloadList.isDownloading) downloadList.change(allLists, { isMarked: false, state: 'idle' });
}

export const localDataPage: Page<LocalData> = page({
  id: 'settings_localStorage_info',
  record: { lists: downloadList, backTarget: undefined },
  view,
  arrive() {
    unmarkAll();
    return downloadDifferent();
  },
  leave() {
    unmarkAll();
    localDataPage.change({ backTarget: undefined });
  },
});

onScreen.downloadsChanged.listen(localDataPage.draw);

/** Opens the local data page after a sign-in. `target`: the page that Back then opens. */
export const settingsScr = {
  /** Selects all lists, because the user is new to this device. */
  resetAll(target: string): void {
    localDataPage.change({ backTarget: target });
    pageFramework.goToLeft(`#${localDataPage.id}`);
    downloadList.change(allLists, { isMarked: true, local: undefined });
  },

  /**
   * Called if an earlier download was interrupted. The page itself selects only lists whose number of entries differs
   * from the number on the server. So this function selects the lists without such a number. It also selects the cases
   * and the kits, because this sign-in does not download them in any other way.
   */
  unsuccessful(target: string): void {
    void errorAlert(1146, message('msgErrorDownloadUnfinished'));
    localDataPage.change({ backTarget: target });
    pageFramework.goToLeft(`#${localDataPage.id}`);
    const alwaysMarked = [
      'downloadItemCases',
      'downloadItemKits',
      'downloadItemManufacturerInfo',
      'downloadLanguage',
      'downloadItemUserPreferences',
    ];
    // Wait until no download is running, because a download deselects each list that it has completed.
    void downloader.settled().then(() => downloadList.change(alwaysMarked, { isMarked: true }));
  },
};
