/**
 * The pages that the user watches while the cases are brought in line with the server. Such a page works by itself:
 * it begins once it is shown, and leads on when the work is done.
 */
import './syncPage.css';
import { html, type TemplateResult } from 'lit-html';
import type { CaseSyncOutcome, CaseSyncProgress } from '../../bl/sync/caseSync.ts';
import { patienceAfter } from '../../core/background.ts';
import { showError } from '../../core/dialogs.ts';
import { log } from '../../core/log.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { customerFooter, showCustomer } from '../customerFooter.ts';
import { element, onTap, type Page, pageHeader } from '../page.ts';
import { settingsScr } from './localData.ts';

const leaveId = (page: string) => `backBtn_${page}`;

/** `status` is the line that says what is being done. */
export function syncPage(id: string, title: TemplateResult, status: TemplateResult): Page {
  return {
    id,
    markup: html`
      ${pageHeader({ title, back: leaveId(id) })}
      <div class="content syncing" role="status">
        <div class="wheel" aria-hidden="true"></div>
        <p>${status}</p>
        <p class="loadingProgress"></p>
        <p class="activityTimeout">
          This activity is taking longer than expected. Thank you for your patience.
        </p>
      </div>
      ${customerFooter}
    `,
  };
}

function showProgress({ status, progress }: CaseSyncProgress): void {
  element('lbl_loading_cases').textContent = status;
  for (const line of document.querySelectorAll('.loadingProgress')) line.textContent = progress;
}

interface Sync {
  readonly run: (show: typeof showProgress) => Promise<CaseSyncOutcome>;
  readonly onSuccess: () => void;
  /** Also when the user leaves before the end. */
  readonly onError: () => void;
}

export function syncOnArrival(page: string, { run, onSuccess, onError }: Sync): void {
  let timer: ReturnType<typeof setTimeout> | undefined;

  /** A silent server can take minutes to fail: a page without news gets its Back button. */
  function waitForNews(): void {
    clearTimeout(timer);
    element(page).classList.remove('delayed');
    timer = setTimeout(() => element(page).classList.add('delayed'), patienceAfter);
  }

  async function sync(): Promise<void> {
    // A lost network takes the user away from here. What ends afterwards must not lead anywhere.
    const isHere = pageFramework.thisVisit();
    try {
      const outcome = await run((progress) => {
        if (!isHere()) return;
        showProgress(progress);
        waitForNews();
      });
      if (!isHere()) return;
      if (outcome === 'done') onSuccess();
      else settingsScr[outcome]('home');
    } catch (error) {
      if (!isHere()) return log(error);
      void showError(error);
      onError();
    }
  }

  onTap(leaveId(page), onError);
  pageFramework.onPageStart(page, (direction) => {
    if (direction === 'out') return clearTimeout(timer);
    showCustomer();
    waitForNews();
  });
  pageFramework.onPageEnd(page, (direction) => {
    if (direction === 'in') void sync();
  });
}
