/** Downloads the items in the kits of the cases. */
import { packDate } from '../../core/dates.ts';
import type { Id } from '../../core/id.ts';
import { type KitItem, KitItems } from '../../database/case/KitItems.ts';
import { executeTransaction } from '../../database/commands.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import { defaultPreferences, setUp } from '../../database/session/setUp.ts';
import { requestList } from '../download.ts';
import type { ServiceValues } from '../methods.ts';
import { type CaseWindow, caseWindow } from './caseWindow.ts';

const attempts = 26;
/** After this time in milliseconds, a failed request is not repeated. Otherwise all attempts could take hours. */
const patience = 60_000;

async function requestItems(values: ServiceValues<'getKitItemsV4'>): Promise<KitItem[]> {
  const start = Date.now();
  for (let attempt = 1; ; attempt++) {
    try {
      return await requestList<KitItem>('getKitItemsV4', values);
    } catch (error) {
      if (attempt === attempts || Date.now() - start > patience) throw error;
    }
  }
}

let timesStored = 0;

/** Requests the kit items again if another download has stored kit items meanwhile, because this reply may be older. */
async function requestPresentItems(values: ServiceValues<'getKitItemsV4'>): Promise<KitItem[]> {
  const before = timesStored;
  const items = await requestItems(values);
  return timesStored === before ? items : requestPresentItems(values);
}

/**
 * Downloads the kit items of the given cases. Without `caseIds`, downloads the kit items of all cases in the given
 * days. Does nothing if the user has chosen to download no kit items. `onUpdate` receives the number of kits and items
 * on this device, for example "12 (340)".
 */
export async function KitItemsV2(
  customer: string,
  userId: Id,
  sessionId: string,
  caseIds: readonly Id[] = [],
  onUpdate?: (counts: string) => void,
  { start, end }: CaseWindow = caseWindow(),
): Promise<void> {
  const { kitDownloads, caseDownloads } = setUp.get() ?? defaultPreferences;
  if (!kitDownloads) return;
  const items = await requestPresentItems({
    customer,
    sessionId,
    startDate: packDate(start),
    endDate: packDate(end),
    downloadType: caseDownloads,
    caseIds: caseIds.join(','),
  });
  requireOpen(customer);
  timesStored++;
  await executeTransaction('customer', [
    ...(caseIds.length > 0
      ? KitItems.steps.deleteByCaseId(userId, caseIds)
      : KitItems.steps.removeOfDays(userId, start, end)),
    ...KitItems.steps.saveMultiple(userId, items),
  ]);
  if (!onUpdate) return;
  const [kits, count] = await Promise.all([KitItems.getKitInstanceCount(userId), KitItems.count(userId)]);
  onUpdate(`${kits} (${count})`);
}
