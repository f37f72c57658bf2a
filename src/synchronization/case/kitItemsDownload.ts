/** The download of what the kits of the cases hold. The new items take the place of the old ones in one step. */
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
/** A server that takes longer to fail is not asked again: on a silent network that would hold the user for hours. */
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

/** An answer that another one has overtaken lacks the kits that have come since. */
async function requestPresentItems(values: ServiceValues<'getKitItemsV4'>): Promise<KitItem[]> {
  const before = timesStored;
  const items = await requestItems(values);
  return timesStored === before ? items : requestPresentItems(values);
}

/**
 * Downloads the items of the kits of these cases, or, without any, of all cases of these days, which are those of the
 * preferences unless given. Kits of other days keep their items.
 * `onUpdate` is told how many kits and, in parentheses, items the user has now. Does nothing when the user wants
 * only the names of the kits.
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
