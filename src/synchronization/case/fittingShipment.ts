/**
 * Checks whether kits can still be shipped as planned after somebody else has moved the surgery to another hospital or
 * day.
 */
import dayjs from 'dayjs';
import { packedDay, showDate } from '../../core/dates.ts';
import type { Id } from '../../core/id.ts';
import { label } from '../../core/labels.ts';
import type { ShippingInstructions } from '../../database/case/caseShippingInstructions.ts';
import { addresses } from '../../database/lists/addresses.ts';
import { selectName } from '../../database/lists/listedName.ts';
import type { StoredCase } from './uploadedCase.ts';

/**
 * Returns the first and the last day on which kits can arrive. Both days are today if the surgery is over or has no
 * date.
 */
export function arrivalDays(surgeryDate: string): { readonly first: string; readonly last: string } {
  const first = dayjs().format('YYYY-MM-DD');
  return { first, last: [first, surgeryDate].sort().at(-1) ?? first };
}

/** Returns the arrival date and the address as texts for the user. */
export async function nameShipment(
  userId: Id,
  { arriveByDate, shipToAddressId: address }: ShippingInstructions,
): Promise<readonly string[]> {
  const place = address && Number(address) && ((await selectName('addresses', userId, address)) ?? address);
  return [
    ...(arriveByDate ? [`${label('lbl_local_arriveBy')}: ${showDate(packedDay(arriveByDate))}`] : []),
    ...(place ? [`${label('lbl_local_shipTo')}: ${place}`] : []),
  ];
}

/** Returns all shipping instructions as text for the user, who may have to enter them again. */
export async function nameInstructions(userId: Id, instructions: ShippingInstructions = {}): Promise<string> {
  const { shippingMethodId: method, attention } = instructions;
  const carrier =
    method && Number(method) && ((await selectName('shippingMethods', userId, method)) ?? method);
  return [
    ...(await nameShipment(userId, instructions)),
    ...(carrier ? [`${label('lbl_local_shipVia')}: ${carrier}`] : []),
    ...(attention ? [`${label('lbl_local_attention')}: ${attention}`] : []),
  ].join(', ');
}

/**
 * Returns the shipment without the values that do not fit any more: an address that belongs only to the previous
 * hospital, and an arrival date after the new day of the surgery. `former`: the case before the surgery was moved.
 * `unfit`: the removed values as texts for the user.
 */
export async function fitShipment<S extends ShippingInstructions>(
  shipment: S | undefined,
  { userId, ...former }: StoredCase,
  present: Pick<StoredCase, 'hospitalID' | 'procDateTime'>,
): Promise<{ readonly shipment: S | undefined; readonly unfit: readonly string[] }> {
  const { shipToAddressId: address = '', arriveByDate = '' } = shipment ?? {};
  const isLeft = await addresses.isLeft(userId, address, former.hospitalID ?? '', present.hospitalID);
  const surgeryDay = packedDay(present.procDateTime);
  const isMoved = surgeryDay !== packedDay(former.procDateTime);
  const isLate = isMoved && packedDay(arriveByDate) > arrivalDays(surgeryDay).last;
  return {
    shipment: shipment && {
      ...shipment,
      ...(isLeft && { shipToAddressId: '' }),
      ...(isLate && { arriveByDate: '' }),
    },
    unfit: await nameShipment(userId, {
      shipToAddressId: isLeft ? address : '',
      arriveByDate: isLate ? arriveByDate : '',
    }),
  };
}
