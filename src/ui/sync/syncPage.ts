/**
 * Creates the pages that show the progress of a sync. Such a page starts the sync as soon as the page is shown, and
 * opens another page when the sync has ended.
 */
import './syncPage.css';
import { html, nothing } from 'lit-html';
import type { CaseSyncProgress, CaseSyncResult } from '../../bl/sync/caseSync.ts';
import { afterAwake } from '../../core/awakeTime.ts';
import { patienceAfter } from '../../core/background.ts';
import { showError } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { log } from '../../core/log.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { showRefreshed } from '../case/caseList.ts';
import { customerFooter } from '../customerFooter.ts';
import { type Page, page, pageHeader } from '../page.ts';
import { settingsScr } from './localData.ts';

interface Syncing extends CaseSyncProgress {
  /**
   * True if there has been no progress for some time. The page then has a Back button, because it can take minutes
   * until a request to a silent server fails.
   */
  isDelayed: boolean;
}

interface Sync {
  readonly id: string;
  /** The key of the page's title. */
  readonly title: string;
  /** The key of the text that the page shows until the sync reports its first step. */
  readonly status: string;
  readonly run: (showProgress: (progress: CaseSyncProgress) => void) => Promise<CaseSyncResult>;
  readonly onSuccess: () => void;
  /** Called if the sync fails. `error` is undefined if the user taps Back before the end. */
  readonly onError: (error?: unknown) => void;
  /** Called if there has been no progress for half a minute. */
  readonly onSilence?: () => void;
  readonly leave?: () => void;
}

export function syncPage({
  id,
  title,
  status,
  run,
  onSuccess,
  onError,
  onSilence,
  leave,
}: Sync): Page<Syncing> {
  let stopWaiting = () => {};

  function waitForNews(): void {
    stopWaiting();
    const timers = [
      afterAwake(patienceAfter, () => syncing.change({ isDelayed: true })),
      afterAwake(3 * patienceAfter, () => onSilence?.()),
    ];
    stopWaiting = () => {
      for (const cancel of timers) cancel();
    };
  }

  async function sync(): Promise<void> {
    // If the network is lost, the app leaves this page. A sync that ends later must not open another page.
    const isHere = pageFramework.thisVisit();
    try {
      const result = await run((progress) => {
        if (!isHere()) return;
        syncing.change({ ...progress, isDelayed: false });
        waitForNews();
      });
      if (!isHere()) return void showRefreshed();
      if (result.outcome === 'done') onSuccess();
      else settingsScr[result.outcome]('home');
      if (result.listError) void showError(result.listError);
    } catch (error) {
      if (!isHere()) {
        void showRefreshed();
        return log(error);
      }
      onError(error);
    }
  }

  const syncing: Page<Syncing> = page({
    id,
    record: { status: '', progress: '', isDelayed: false },
    view: (record) => html`
      ${pageHeader({
        title: label(title),
        back: record.isDelayed ? { id: `backBtn_${id}`, onTap: () => onError() } : undefined,
      })}
      <div class="content syncing" role="status">
        <div class="wheel" aria-hidden="true"></div>
        <p id=${status}>${record.status || label(status)}</p>
        <p class="loadingProgress">${record.progress}</p>
        <p class="activityTimeout">${record.isDelayed ? label('activityTimeout') : nothing}</p>
      </div>
      ${customerFooter()}
    `,
    arrive() {
      syncing.change({ status: '', progress: '', isDelayed: false });
      waitForNews();
    },
    shown: sync,
    leave() {
      stopWaiting();
      leave?.();
    },
  });
  return syncing;
}
