/**
 * Opens the two pages about the prices of a case: the price list, and the price lookup, which shows the prices from the
 * hospital's contracts. The server can only look up the prices of units that it has. So before the price lookup opens,
 * the case is saved if it has changes, and downloaded if it is outdated.
 */
import { currentCase, type OpenCase } from '../../bl/case/openCase.ts';
import { isOutdated, renewOpenCase } from '../../bl/case/renewOpenCase.ts';
import { isOnline } from '../../bl/connectivity.ts';
import { getPricingUpdates, lacksUnits, type PriceRow } from '../../bl/pricing/priceLookup.ts';
import { underOverlay } from '../../core/background.ts';
import { isUsagePassedOn } from '../../core/enums.ts';
import { failureError } from '../../core/failures.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { saveAndTell, whileSaving } from '../case/saveOpenCase.ts';
import { priceLookupPage } from './priceLookup.ts';

/** Downloads the case if it is outdated, because units that another user has added would be missing. */
async function bringUpToDate(openCase: OpenCase): Promise<void> {
  if (!openCase.isUnsaved && isOnline() && (await isOutdated(openCase))) await renewOpenCase(openCase);
}

/** Returns undefined if another case is open now. After a download, the open case is a new object. */
function stillOpen({ id }: OpenCase): OpenCase | undefined {
  const openCase = currentCase.get();
  return openCase?.id === id ? openCase : undefined;
}

interface Loaded {
  readonly openCase: OpenCase;
  readonly rows: readonly PriceRow[];
}

/**
 * Downloads the prices, and also the case if some of its units are missing on the device. Returns undefined if the user
 * has left the page.
 */
async function load(formerCase: OpenCase, isAwaited: () => boolean): Promise<Loaded | undefined> {
  await bringUpToDate(formerCase);
  const read = async (): Promise<Loaded | undefined> => {
    const openCase = stillOpen(formerCase);
    const rows =
      openCase && (await getPricingUpdates(openCase, () => isAwaited() && currentCase.get() === openCase));
    return rows && { openCase, rows };
  };
  const loaded = await read();
  if (!loaded || loaded.openCase.isUnsaved || !(await lacksUnits(loaded.openCase))) return loaded;
  await renewOpenCase(loaded.openCase);
  return read();
}

async function showPrices(openCase: OpenCase): Promise<void> {
  const isStillHere = pageFramework.thisVisit();
  let isWaiting = true;
  const loaded = await underOverlay(() => load(openCase, () => isWaiting && isStillHere()));
  // Ignore prices that arrive after the overlay has disappeared. They could replace the prices of the next attempt.
  isWaiting = false;
  if (!loaded || !isStillHere()) return;
  const { rows } = loaded;
  priceLookupPage.open(loaded.openCase, { rows, wasUnsaved: loaded.openCase.isUnsaved });
}

export async function openPriceLookup(openCase: OpenCase): Promise<void> {
  if (!isOnline()) throw new NumberedError(2056, message('msgPriceUpdateOnline'));
  const isStillHere = pageFramework.thisVisit();
  const save = () => whileSaving(openCase, (isAwaited) => saveAndTell(openCase, isAwaited));
  const isSent = !openCase.isUnsaved || (await save()) === 'sent';
  if (isSent && isStillHere()) await showPrices(openCase);
}

export async function openPricing(openCase: OpenCase): Promise<void> {
  const isStillHere = pageFramework.thisVisit();
  // Open the page even if the download fails. The page shows a hint if prices are missing.
  await underOverlay(() => bringUpToDate(openCase).catch(log));
  const shown = stillOpen(openCase);
  if (!shown || !isStillHere()) return;
  if (!isUsagePassedOn(shown.usageStatus)) pageFramework.goToLeft('#caseDetailList_pricing');
  else if (isOnline()) await showPrices(shown);
  else throw failureError([2067, 'msgErrorReceiveCaseUsage'], undefined);
}
