/**
 * The day by which the kits of a case must arrive. By default, this is some days before the surgery, as the branch has
 * set. If that day has passed, the save stores the current time as the arrival date, which means "as soon as possible".
 */
import dayjs from 'dayjs';
import { packDate, packedDay, unpackDate } from '../../core/dates.ts';
import { CASE_STATUS_CODE } from '../../core/enums.ts';
import type { ShippingInstructions } from '../../database/case/caseShippingInstructions.ts';
import { arrivalDays } from '../../synchronization/case/fittingShipment.ts';
import { asksLoanerBank } from './loanerBank.ts';
import { changeCase, type OpenCase } from './openCase.ts';

export type SurgeryTime = Pick<OpenCase['record'], 'surgeryDate' | 'surgeryTime'>;

/** A shipment of a case, either from the loaner bank or from the case's own branch. */
export type Shipment = 'loanerBankRequest' | 'shippingInstructions';

/**
 * True if the arrival date means "as soon as possible". Only such a date contains a time. The time can be up to a day
 * ahead, if the case was saved in another time zone.
 */
function isAtOnce(arrival: string | null | undefined): boolean {
  const time = unpackDate(arrival);
  return time !== undefined && !time.isSame(time.startOf('day')) && time.isBefore(dayjs().add(1, 'day'));
}

/**
 * If the day of the surgery changes, clears an arrival date that means "as soon as possible", because that date was set
 * for the former day.
 */
export function moveSurgery(openCase: OpenCase, values: Partial<SurgeryTime>): void {
  const { surgeryDate, shippingInstructions: shipping } = openCase.record;
  const isOtherDay = (values.surgeryDate ?? surgeryDate) !== surgeryDate;
  const follows = isOtherDay && isAtOnce(shipping?.arriveByDate);
  changeCase(openCase, {
    ...values,
    ...(follows && { shippingInstructions: { ...shipping, arriveByDate: '' } }),
  });
}

/** True if the user has changed something on which the arrival date depends. */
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

/**
 * Returns the shipments whose chosen arrival day has passed or is after the surgery. Leaves out a request that the
 * loaner bank already has.
 */
export function impossibleArrivals(openCase: OpenCase): readonly Shipment[] {
  const { id, record, original } = openCase;
  const { loanerBankRequest: request, shippingInstructions: shipping } = record;
  const { first, last } = arrivalDays(record.surgeryDate);
  const isImpossible = (arrival: string | null | undefined) => {
    const day = packedDay(arrival);
    return day !== '' && !isAtOnce(arrival) && (day < first || day > last);
  };
  // Check the branch's shipment only if the user has moved the surgery. The arrival day of an older case has usually
  // passed, which is no error.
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
