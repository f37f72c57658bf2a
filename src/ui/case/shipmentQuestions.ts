/** Asks the user about missing shipping details and impossible arrival days, before a case is saved. */
import { arrivalDay, chooseArrival, impossibleArrivals, type Shipment } from '../../bl/case/arrival.ts';
import { changeRequest, lacksShipping } from '../../bl/case/loanerBank.ts';
import { lockedFields } from '../../bl/case/lockedFields.ts';
import type { OpenCase } from '../../bl/case/openCase.ts';
import { showDate } from '../../core/dates.ts';
import { alert, ask, errorAlert } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { arrivalDays } from '../../synchronization/case/fittingShipment.ts';
import { pickDay } from '../dateTimePickers.ts';

const names: Readonly<Record<Shipment, string>> = {
  loanerBankRequest: 'lbl_LB_Product_Systems',
  shippingInstructions: 'lbl_local_product_systems',
};

/**
 * Called if a loaner bank request has no shipping details. Asks the user to add them or to cancel the request. Returns
 * undefined if the user is signed out before answering.
 */
export async function askForShipping(openCase: OpenCase): Promise<'givenUp' | 'toComplete' | undefined> {
  const answer = await ask({
    text: message('msgLBShippingRequired'),
    id: '2041',
    buttons: [label('lbl_OK'), label('lbl_cancel')],
  });
  if (answer === 1) changeRequest(openCase, { productSystemIds: '' });
  return answer < 0 ? undefined : answer === 1 ? 'givenUp' : 'toComplete';
}

async function askForRequest(openCase: OpenCase): Promise<boolean> {
  if (lockedFields(openCase).has('productSystems') || !lacksShipping(openCase)) return true;
  const answer = await askForShipping(openCase);
  if (answer === 'toComplete') {
    pageFramework.goToLeft('#caseDetailList_productsSystemsCategory_products_LB');
  }
  if (answer === 'givenUp') await alert(message('msgNoLoanerKits'));
  return false;
}

/** Returns false if the case must not be saved yet. */
export async function askAboutShipments(openCase: OpenCase): Promise<boolean> {
  if (!(await askForRequest(openCase))) return false;
  for (const shipment of impossibleArrivals(openCase)) {
    const day = arrivalDay(openCase, shipment);
    await errorAlert(1031, message('msgArrivalNotPossible', label(names[shipment]), showDate(day)));
    const chosen = await pickDay(label('lbl_local_arriveBy'), '', arrivalDays(openCase.record.surgeryDate));
    if (!chosen) return false;
    chooseArrival(openCase, shipment, chosen);
  }
  return true;
}
