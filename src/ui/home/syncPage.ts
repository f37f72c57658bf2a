/**
 * The pages that the user watches while the cases are brought in line with the server. Such a page works by itself:
 * it begins once it is shown, and leads on when the work is done.
 */
import './syncPage.css';
import { html, type TemplateResult } from 'lit-html';
import { showError } from '../../core/dialogs.ts';
import { log } from '../../core/log.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import type { CaseSyncOutcome, CaseSyncProgress } from '../../synchronization/caseSyncDriver.ts';
import { customerFooter, showCustomer } from '../customerFooter.ts';
import { element, type Page, pageHeader } from '../page.ts';
import { settingsScr } from '../settings/localData.ts';

/** `status` is the line that says what is being done. */
export function syncPage(id: string, title: TemplateResult, status: TemplateResult): Page {
  return {
    id,
    markup: html`
      ${pageHeader({ title })}
      <div class="content syncing" role="status">
        <div class="wheel" aria-hidden="true"></div>
        <p>${status}</p>
        <p class="loadingProgress"></p>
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
  readonly onError: () => void;
}

export function syncOnArrival(page: string, { run, onSuccess, onError }: Sync): void {
  let visits = 0;

  async function sync(): Promise<void> {
    const visit = visits;
    // A lost network takes the user away from here. What ends afterwards must not lead anywhere.
    const isHere = () => visits === visit;
    try {
      const outcome = await run((progress) => isHere() && showProgress(progress));
      if (!isHere()) return;
      if (outcome === 'done') onSuccess();
      else settingsScr[outcome]('home');
    } catch (error) {
      if (!isHere()) return log(error);
      void showError(error);
      onError();
    }
  }

  pageFramework.onPageStart(page, (direction) => {
    visits++;
    if (direction === 'in') showCustomer();
  });
  pageFramework.onPageEnd(page, (direction) => {
    if (direction === 'in') void sync();
  });
}
