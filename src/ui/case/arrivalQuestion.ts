/** What is asked before a case is saved whose kits would arrive too late, or on a day that is over. */
import {
  arrivalDay,
  arrivalDays,
  chooseArrival,
  impossibleArrivals,
  type Shipment,
} from '../../bl/case/arrival.ts';
import type { OpenCase } from '../../bl/case/openCase.ts';
import { showDate } from '../../core/dates.ts';
import { errorAlert } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { pickDay } from '../dateTimePickers.ts';

const names: Readonly<Record<Shipment, string>> = {
  loanerBankRequest: 'lbl_LB_Product_Systems',
  shippingInstructions: 'lbl_local_product_systems',
};

/** False when the user has chosen no other day. */
export async function askForArrivals(openCase: OpenCase): Promise<boolean> {
  for (const shipment of impossibleArrivals(openCase)) {
    const day = arrivalDay(openCase, shipment);
    await errorAlert(1031, message('msgArrivalNotPossible', label(names[shipment]), showDate(day)));
    const chosen = await pickDay(label('lbl_local_arriveBy'), '', arrivalDays(openCase));
    if (!chosen) return false;
    chooseArrival(openCase, shipment, chosen);
  }
  return true;
}
