/** The page of home's row "Case Sync". */
import { html } from 'lit-html';
import { manualSync } from '../../bl/sync/caseSync.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import type { Screen } from '../page.ts';
import { syncOnArrival, syncPage } from './syncPage.ts';

const manualSyncPage = syncPage(
  'manualSync',
  html`<span class="lbl_communicating">Communicating...</span>`,
  html`<span id="lbl_organizing_data">Organizing Data On Device</span>`,
);

function setupHandlersForManualSync(): void {
  syncOnArrival('manualSync', {
    run: manualSync,
    onSuccess: pageFramework.goBack,
    onError: pageFramework.goBack,
  });
}

export const manualSyncScreen: Screen = { pages: [manualSyncPage], setUp: setupHandlersForManualSync };
