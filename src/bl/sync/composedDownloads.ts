/** The downloads of lists that need several steps, for example the cases. */
import { failingWith } from '../../core/failures.ts';
import { log } from '../../core/log.ts';
import { caseHeaders as table } from '../../database/case/caseHeaders.ts';
import { removeCases } from '../../database/case/deleteCases.ts';
import { countRows } from '../../database/countRows.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { defaultPreferences, setUp } from '../../database/session/setUp.ts';
import { caseSyncStates } from '../../database/sync/caseSyncStates.ts';
import { loadedDays } from '../../database/sync/loadedDays.ts';
import { caseDetailService } from '../../synchronization/case/caseDetailsDownload.ts';
import { caseHeaders } from '../../synchronization/case/caseHeadersDownload.ts';
import { caseWindow } from '../../synchronization/case/caseWindow.ts';
import { KitItemsV2 } from '../../synchronization/case/kitItemsDownload.ts';
import { removeUnlisted } from '../../synchronization/case/removeUnlisted.ts';
import type { Download } from '../../synchronization/download.ts';
import { settingsDownloads } from '../../synchronization/settings/settingsDownloads.ts';
import { askAboutDeletedCases } from '../case/deletedCases.ts';
import { knownDays } from '../case/knownDays.ts';
import { sendWaitingPhotos } from '../case/waitingPhotos.ts';
import { onScreen } from '../onScreen.ts';
import { languages, showLabels } from '../session/languages.ts';
import { setAppSettings } from '../settings/appSettings.ts';
import { uploadMarkedCases } from './uploadMarkedCases.ts';

const caseError = (number: number) => [number, 'msgErrorLoadingCases'] as const;

export const composedDownloads = {
  /** Downloads all cases again, even unchanged cases. Unsent cases are not replaced. */
  async cases(customer, userId, sessionId, onUpdate) {
    const session = currentSession.select();
    const notice = await uploadMarkedCases(session);
    if (notice) void onScreen.notice.raise(notice, session);
    const { caseDownloads } = setUp.get() ?? defaultPreferences;
    const days = caseWindow();
    // Read these ids before the request. A case that is stored during the request may be missing in the server's list,
    // but must not be removed.
    const stored = (await caseSyncStates.select(userId)).map(({ id }) => id);
    const listed = await failingWith(caseError(1083), () =>
      caseHeaders(customer, userId, sessionId, caseDownloads, days.start, days.end),
    );
    await failingWith(caseError(1123), async () => {
      requireOpen(customer);
      await loadedDays.removeByUser(userId);
      await removeUnlisted(customer, userId, stored, listed);
      await caseSyncStates.flagForDownload(userId, listed);
    });
    await failingWith(caseError(1082), async () => {
      await caseDetailService(customer, userId, sessionId, onUpdate);
      await knownDays.note({ customer, userId }, caseDownloads, days);
      if (listed.length === 0) {
        // The server's list was empty, so `caseDetailService` has requested each stored case. Remove the cases that no
        // longer match the user's preferences, for example because the surgery was moved to another day.
        const own = await table.selectInScope(userId, caseDownloads, userId, days.start, days.end);
        requireOpen(customer);
        await removeCases(
          userId,
          stored.filter((id) => !own.includes(id)),
        );
      }
      onUpdate?.(await countRows('caseHeaders', userId));
    });
    askAboutDeletedCases(currentSession.select()).catch(log);
    sendWaitingPhotos(currentSession.select()).catch(log);
  },

  kits: (customer, userId, sessionId, onUpdate) =>
    failingWith([1082, 'msgErrorDownloadingKits'], () =>
      KitItemsV2(customer, userId, sessionId, [], onUpdate),
    ),

  async manufacturerInfo(customer, userId, sessionId) {
    const session = [customer, userId, sessionId] as const;
    await failingWith([1131, 'msgErrorDownloadingMfgr'], () =>
      Promise.all([
        settingsDownloads.settings(...session),
        settingsDownloads.manufacturerRevisedChoices(...session),
      ]),
    );
    await failingWith([1130, 'msgErrorDownloadingMfgr'], () =>
      settingsDownloads.defaultManufacturer(...session),
    );
    setAppSettings().catch(log);
  },

  async language() {
    await languages.loadLabelsInto_i18n(true);
    showLabels();
  },
} satisfies Record<string, Download>;
