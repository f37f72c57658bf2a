/** The page that shows a running Case Sync. */
import { manualSync } from '../../bl/sync/caseSync.ts';
import { showError } from '../../core/dialogs.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { syncPage } from './syncPage.ts';

export const manualSyncPage = syncPage({
  id: 'manualSync',
  title: 'lbl_communicating',
  status: 'lbl_organizing_data',
  run: manualSync,
  onSuccess: pageFramework.goBack,
  onError(error) {
    if (error) void showError(error);
    pageFramework.goBack();
  },
});
