/**
 * Until when the kits of a case are to arrive. The user chooses a day, or it follows from the surgery: then a shipment is
 * in time by itself, unless it is too late for that.
 */
import dayjs from 'dayjs';
import { packDate, packedDay, unpackDate } from '../../core/dates.ts';
import { CASE_STATUS_CODE } from '../../core/enums.ts';
import type { ShippingInstructions } from '../../database/case/caseShippingInstructions.ts';
import { arrivalDays } from '../../synchronization/case/fittingShipment.ts';
import { asksLoanerBank } from './loanerBank.ts';
import { changeCase, type OpenCase } from './openCase.ts';

export type SurgeryTime = Pick<OpenCase['record'], 'surgeryDate' | 'surgeryTime'>;

/** By whom something is shipped, as the case's record names it. */
export type Shipment = 'loanerBankRequest' | 'shippingInstructions';

/**
 * Nobody chooses the hour: with one, it is the time of the save at which it was too late. West of there that is still to
 * come, but less than a day ahead.
 */
function isAtOnce(arrival: string | null | undefined): boolean {
  const time = unpackDate(arrival);
  return time !== undefined && !time.isSame(time.startOf('day')) && time.isBefore(dayjs().add(1, 'day'));
}

/** Every other time of the surgery comes into the case here. What has followed from the former day goes with it. */
export function moveSurgery(openCase: OpenCase, values: Partial<SurgeryTime>): void {
  const { surgeryDate, shippingInstructions: shipping } = openCase.record;
  const isOtherDay = (values.surgeryDate ?? surgeryDate) !== surgeryDate;
  const follows = isOtherDay && isAtOnce(shipping?.arriveByDate);
  changeCase(openCase, {
    ...values,
    ...(follows && { shippingInstructions: { ...shipping, arriveByDate: '' } }),
  });
}

/** What decides until when a shipment is to arrive. */
export const decidesArrival = ({ id, record, original }: OpenCase): boolean =>
  id === 0 ||
  record.shippingInstructions !== original.shippingInstructions ||
  record.surgeryDate !== original.surgeryDate ||
  record.caseStatusID !== original.caseStatusID;

export function shippingToStore(
  { record, settings }: OpenCase,
  caseStatusID: number,
): ShippingInstructions | undefined {
  const instructions = record.shippingInstructions;
  if (caseStatusID === CASE_STATUS_CODE.RECONCILED)
    return instructions && { ...instructions, arriveByDate: '' };
  if (instructions?.arriveByDate) return instructions;
  const days = Number(settings.arriveByDaysPriorToSurgeryDate) || 0;
  const isLate = dayjs(record.surgeryDate || 0)
    .subtract(days * 24, 'hour')
    .isBefore(dayjs(), 'second');
  return isLate ? { ...instructions, arriveByDate: packDate(new Date()) } : instructions;
}

/** The shipments whose chosen day the surgery leaves no longer possible. What the server has been asked for is asked for. */
export function impossibleArrivals(openCase: OpenCase): readonly Shipment[] {
  const { id, record, original } = openCase;
  const { loanerBankRequest: request, shippingInstructions: shipping } = record;
  const { first, last } = arrivalDays(record.surgeryDate);
  const isImpossible = (arrival: string | null | undefined) => {
    const day = packedDay(arrival);
    return day !== '' && !isAtOnce(arrival) && (day < first || day > last);
  };
  // A day that has passed since is no reason to ask whoever changes something else.
  const isMoved = id === 0 || record.surgeryDate !== original.surgeryDate;
  const isShipped = isMoved && record.caseStatusID !== CASE_STATUS_CODE.RECONCILED;
  return [
    ...(asksLoanerBank(openCase) && isImpossible(request?.arriveByDate)
      ? (['loanerBankRequest'] as const)
      : []),
    ...(isShipped && isImpossible(shipping?.arriveByDate) ? (['shippingInstructions'] as const) : []),
  ];
}

export const arrivalDay = ({ record }: OpenCase, shipment: Shipment): string =>
  packedDay(record[shipment]?.arriveByDate);

export const chooseArrival = (openCase: OpenCase, shipment: Shipment, day: string): void =>
  changeCase(openCase, {
    [shipment]: { ...openCase.record[shipment], arriveByDate: packDate(day) },
  });
