/**
 * The ways to the prices of a case: what the hospital pays for each unit, and what its contracts give. The server knows
 * the contracts, and looks up the units that it has: so a case is saved, or fetched, before its price lookup opens.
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

/** Units that a colleague has added, or that lack their prices since a download failed, come first. */
async function bringUpToDate(openCase: OpenCase): Promise<void> {
  if (!openCase.isUnsaved && isOnline() && (await isOutdated(openCase))) await renewOpenCase(openCase);
}

/** Another object after the case has come anew from the server. */
function stillOpen({ id }: OpenCase): OpenCase | undefined {
  const openCase = currentCase.get();
  return openCase?.id === id ? openCase : undefined;
}

interface Loaded {
  readonly openCase: OpenCase;
  readonly rows: readonly PriceRow[];
}

/** Gives nothing when the user has gone on. */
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
  // What comes after the overlay has given way must not replace the prices of the next attempt.
  isWaiting = false;
  if (!loaded || !isStillHere()) return;
  const { rows } = loaded;
  priceLookupPage.open(loaded.openCase, { rows, wasUnsaved: loaded.openCase.isUnsaved });
}

/** Prices are those of the server, so it gets first what it does not have. */
export async function openPriceLookup(openCase: OpenCase): Promise<void> {
  if (!isOnline()) throw new NumberedError(2056, message('msgPriceUpdateOnline'));
  const isStillHere = pageFramework.thisVisit();
  const save = () => whileSaving(openCase, (isAwaited) => saveAndTell(openCase, isAwaited));
  const isSent = !openCase.isUnsaved || (await save()) === 'sent';
  if (isSent && isStillHere()) await showPrices(openCase);
}

export async function openPricing(openCase: OpenCase): Promise<void> {
  const isStillHere = pageFramework.thisVisit();
  // The page itself says when units are missing.
  await underOverlay(() => bringUpToDate(openCase).catch(log));
  const shown = stillOpen(openCase);
  if (!shown || !isStillHere()) return;
  if (!isUsagePassedOn(shown.usageStatus)) pageFramework.goToLeft('#caseDetailList_pricing');
  else if (isOnline()) await showPrices(shown);
  else throw failureError([2067, 'msgErrorReceiveCaseUsage'], undefined);
}
