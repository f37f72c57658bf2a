/**
 * Downloads the item catalog and the GTINs in batches, so that only one batch is in memory at a time. If a download is
 * interrupted, the next download continues it.
 */
import { type Failure, failingWith } from '../../core/failures.ts';
import { log } from '../../core/log.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import { inventoryItem } from '../../database/lists/inventoryItem.ts';
import type { Batch, RenewedList } from '../../database/renewedList.ts';
import { type Download, requestData } from '../download.ts';

/**
 * Binds one service to its table. The failure of each step is kept apart, so a caller can tell a
 * failed start, request or store if the numbers differ.
 */
interface Batches<Entry> {
  readonly service: 'getUserCatalogV4' | 'getUserCatalogGtinsV4';
  /** The field of the reply that contains the entries. */
  readonly field: 'masterPartsFileWSes' | 'gtinWSes';
  readonly table: RenewedList<Entry>;
  readonly clearError: Failure;
  readonly requestError: Failure;
  readonly storeError: Failure;
}

async function requestBatch<Entry>(
  { service, field }: Batches<Entry>,
  values: { readonly customer: string; readonly sessionId: string; readonly batchNumber: number },
): Promise<Batch<Entry>> {
  const reply = await requestData<Readonly<Record<string, unknown>>>(service, values);
  const { [field]: entries, hasMore } = reply;
  // Either field is enough. A reply with only `hasMore: false` becomes an empty last batch. A
  // reply with neither is rejected, because it would otherwise pass as the end of the list.
  if (!Array.isArray(entries) && typeof hasMore !== 'boolean') throw new Error(`${service} gave no batch.`);
  return { entries: Array.isArray(entries) ? entries : [], hasMore: hasMore === true };
}

function batchedDownload<Entry>(list: Batches<Entry>): Download {
  const { table, clearError, requestError, storeError } = list;
  // Shared by all calls of the returned function, but not with the other list, so the catalog and
  // the GTINs can download side by side.
  let downloads = 0;
  return async (customer, userId, sessionId, onUpdate, total) => {
    const step = <T>(failure: Failure, work: () => Promise<T>) =>
      failingWith(failure, async () => {
        requireOpen(customer);
        return work();
      });
    const download = ++downloads;
    // The renewal carries the number of the next batch, which is how an interrupted download
    // resumes at a later one.
    let renewal = await step(clearError, () => table.begin(userId, total));
    // Without `onUpdate`, the optional call skips its argument, so nothing is counted.
    const report = async () => onUpdate?.(await table.countNew(userId, renewal));

    for (;;) {
      const { batchDue } = renewal;
      const batch = await step(requestError, () =>
        requestBatch(list, { customer, sessionId, batchNumber: batchDue }),
      );
      // Stop if another download of this list has begun, because some tables would store the entries twice.
      if (download !== downloads) throw new Error(`Another download of ${list.service} has begun.`);
      renewal = await step(storeError, () => table.store(userId, renewal, batch));
      // Counting does not hold up the next request, and its errors are only logged. Only the last
      // report is awaited, so the final count is delivered before the download resolves.
      const reported = report().catch(log);
      if (!batch.hasMore) return reported;
    }
  };
}

const catalogError: Failure = [1124, 'msgErrorDownloadingCatalog'];

export const catalogDownloads = {
  downloadInventoryItems: batchedDownload({
    service: 'getUserCatalogV4',
    field: 'masterPartsFileWSes',
    table: inventoryItem.renewedItems,
    clearError: catalogError,
    requestError: catalogError,
    storeError: catalogError,
  }),

  downloadGtins: batchedDownload({
    service: 'getUserCatalogGtinsV4',
    field: 'gtinWSes',
    table: inventoryItem.renewedGtins,
    clearError: [1127, 'msgErrorDownloadingGtins'],
    requestError: [1129, 'msgErrorDownloadingGtins'],
    storeError: [1128, 'msgErrorDownloadingGtins'],
  }),
};
