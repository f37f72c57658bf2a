/** Those entries of the download list that take more than one list of the server. */
import { failingWith } from '../../core/failures.ts';
import { log } from '../../core/log.ts';
import type { Id } from '../../core/sharedState.ts';
import { countRows } from '../../database/countRows.ts';
import { caseSyncStates } from '../../database/customer/caseSyncStates.ts';
import { defaultPreferences, setUp } from '../../database/localStorage/setUp.ts';
import { caseDetailService } from '../../synchronization/caseDetails.ts';
import { caseHeaders } from '../../synchronization/caseHeaders.ts';
import { removeUnlisted } from '../../synchronization/caseSyncUnlisted.ts';
import { KitItemsV2 } from '../../synchronization/kitItems.ts';
import { settingsDownloads } from '../../synchronization/settingsDownloads.ts';
import { setAppSettings } from '../appSettings.ts';
import { languages } from '../languages.ts';

/** A number, or for kits a text such as "3 (40)". */
export type Count = number | string;

export type ItemDownload = (
  customer: string,
  userId: Id,
  sessionId: string,
  onUpdate: (count: Count) => void,
) => Promise<void>;

const caseError = (number: number) => ['msgErrorLoadingCases', number] as const;

let showLabels = () => {};

/** Says how the pages take over a new bundle of labels. */
export function whenLanguageLoaded(handler: () => void): void {
  showLabels = handler;
}

export const composedDownloads = {
  /** Every case anew, whether or not the server has changed it. Cases that are unsent stay as they are. */
  async cases(customer, userId, sessionId, onUpdate) {
    const { caseDownloads } = setUp.get() ?? defaultPreferences;
    const listed = await failingWith(caseError(1083), () =>
      caseHeaders(customer, userId, sessionId, caseDownloads),
    );
    await failingWith(caseError(1123), async () => {
      const stored = await caseSyncStates.select(userId);
      const ids = stored.map(({ id }) => id);
      await removeUnlisted(customer, userId, ids, listed);
      await caseSyncStates.flagForDownload(userId, listed);
    });
    await failingWith(caseError(1082), async () => {
      await caseDetailService(customer, userId, sessionId, onUpdate);
      onUpdate(await countRows('caseHeaders', userId));
    });
  },

  kits: (customer, userId, sessionId, onUpdate) =>
    failingWith(['msgErrorDownloadingKits', 1082], () =>
      KitItemsV2(customer, userId, sessionId, [], onUpdate),
    ),

  async manufacturerInfo(customer, userId, sessionId) {
    const session = [customer, userId, sessionId] as const;
    await failingWith(['msgErrorDownloadingMfgr', 1131], () =>
      Promise.all([
        settingsDownloads.settings(...session),
        settingsDownloads.manufacturerRevisedChoices(...session),
      ]),
    );
    await failingWith(['msgErrorDownloadingMfgr', 1130], () =>
      settingsDownloads.defaultManufacturer(...session),
    );
    setAppSettings().catch(log);
  },

  async language() {
    await languages.loadLabelsInto_i18n(true);
    showLabels();
  },
} satisfies Record<string, ItemDownload>;
