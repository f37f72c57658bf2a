/** Where and until when kits are to come, also when somebody else has moved the surgery since their user chose that. */
import dayjs from 'dayjs';
import { packedDay, showDate } from '../../core/dates.ts';
import type { Id } from '../../core/id.ts';
import { label } from '../../core/labels.ts';
import type { ShippingInstructions } from '../../database/case/caseShippingInstructions.ts';
import { addresses } from '../../database/lists/addresses.ts';
import { selectName } from '../../database/lists/listedName.ts';
import type { StoredCase } from './uploadedCase.ts';

/** From today up to the surgery. When that is today, over, or not known, only today is left. */
export function arrivalDays(surgeryDate: string): { readonly first: string; readonly last: string } {
  const first = dayjs().format('YYYY-MM-DD');
  return { first, last: [first, surgeryDate].sort().at(-1) ?? first };
}

/** Until when and where kits are to come, for the user. An address that the device does not know has its number. */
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

/** All that the case's own branch is told of a shipment, so that its user can enter it again. */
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

/** Leaves out an address of the former hospital, and a day after the surgery. `unfit` names them for the user. */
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
