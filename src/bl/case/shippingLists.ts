/** Where the kits of a case can be sent, and by which carriers: those of its own branch, and those of its loaner bank. */
import dayjs from 'dayjs';
import { log } from '../../core/log.ts';
import { loanerBankShippingMethods } from '../../database/lists/loanerBankShippingMethods.ts';
import { shippingMethods } from '../../database/lists/shippingMethods.ts';
import { getShipTo } from '../usage/usageAddresses.ts';
import type { Named, OpenCase } from './openCase.ts';

export interface ShippingLists {
  readonly addresses: readonly Named[];
  readonly localMethods: readonly Named[];
  readonly loanerBankMethods: readonly Named[];
}

export const noShippingLists: ShippingLists = { addresses: [], localMethods: [], loanerBankMethods: [] };

/** A list that cannot be read is empty: the rest of the page serves without it. */
const orNone = (list: Promise<readonly { id: Named['id']; name: string | null }[]>) =>
  list.then(
    (rows) => rows.map(({ id, name }) => ({ id, name: name ?? '' })),
    (error: unknown): Named[] => {
      log(error);
      return [];
    },
  );

export async function readShippingLists(openCase: OpenCase): Promise<ShippingLists> {
  const { userId, branch, settings } = openCase;
  const [addresses, localMethods, loanerBankMethods] = await Promise.all([
    orNone(getShipTo(openCase)),
    orNone(shippingMethods.selectByBranchId(userId, branch.id)),
    orNone(loanerBankShippingMethods.selectByBranchId(userId, settings.defaultLoanerBankBranchId ?? '')),
  ]);
  return { addresses, localMethods, loanerBankMethods };
}

/** From today up to the surgery. When that is today, over, or not known, only today is left. */
export function arrivalDays({ record }: OpenCase): { readonly first: string; readonly last: string } {
  const first = dayjs().format('YYYY-MM-DD');
  return { first, last: [first, record.surgeryDate].sort().at(-1) ?? first };
}
