/** The ways to the prices of a case: what the hospital pays for each unit, and what its contracts give. */

import { currentCase, type OpenCase } from '../../bl/case/openCase.ts';
import { isOutdated, renewOpenCase } from '../../bl/case/renewOpenCase.ts';
import { isOnline } from '../../bl/connectivity.ts';
import { getPricingUpdates, lacksUnits } from '../../bl/pricing/priceLookup.ts';
import { underOverlay } from '../../core/background.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { within } from '../../core/timeLimit.ts';
import { saveAndTell } from '../case/saveOpenCase.ts';
import { priceLookupPage } from './priceLookup.ts';

/** Milliseconds. The overlay gives way after a minute; what it covered is given up before. */
const patience = 50_000;

const isPassedOn = ({ usageStatus }: OpenCase) => usageStatus === 2 || usageStatus === 3;

/** Units that a colleague has added, or that lack their prices since a download failed, come first. */
async function bringUpToDate(openCase: OpenCase): Promise<void> {
  const isFetched = !openCase.isUnsaved && isOnline() && (await isOutdated(openCase));
  if (isFetched) await within(patience, renewOpenCase(openCase));
}

/** Another object after the case has come anew from the server. */
function stillOpen({ id }: OpenCase): OpenCase | undefined {
  const openCase = currentCase.get();
  return openCase?.id === id ? openCase : undefined;
}

async function load(formerCase: OpenCase, isStillHere: () => boolean): Promise<void> {
  await bringUpToDate(formerCase);
  let openCase = stillOpen(formerCase);
  const isAwaited = () => isStillHere() && openCase !== undefined && currentCase.get() === openCase;
  if (!openCase) return;
  let rows = await getPricingUpdates(openCase, isAwaited);
  if (rows && !openCase.isUnsaved && (await lacksUnits(openCase))) {
    await within(patience, renewOpenCase(openCase));
    openCase = stillOpen(formerCase);
    rows = openCase && (await getPricingUpdates(openCase, isAwaited));
  }
  if (openCase && rows && isAwaited()) {
    priceLookupPage.open(openCase, { rows, wasUnsaved: openCase.isUnsaved });
  }
}

/** Prices are those of the server, so it gets first what it does not have. */
export async function openPriceLookup(openCase: OpenCase): Promise<void> {
  if (!isOnline()) throw new NumberedError(2056, message('msgPriceUpdateOnline'));
  const isStillHere = pageFramework.thisVisit();
  const isSaved =
    !openCase.isUnsaved ||
    isPassedOn(openCase) ||
    (await underOverlay(() => saveAndTell(openCase))) === 'sent';
  if (isSaved && isStillHere()) await underOverlay(() => load(openCase, isStillHere));
}

export async function openPricing(openCase: OpenCase): Promise<void> {
  const isStillHere = pageFramework.thisVisit();
  // The page itself says when units are missing.
  await underOverlay(() => bringUpToDate(openCase).catch(log));
  const shown = stillOpen(openCase);
  if (!shown || !isStillHere()) return;
  if (isPassedOn(shown)) await openPriceLookup(shown);
  else pageFramework.goToLeft('#caseDetailList_pricing');
}
