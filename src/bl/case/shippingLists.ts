/** Reads the addresses and shipping methods for kits, both from the case's own branch and from its loaner bank. */
import { type Id, isSameId } from '../../core/id.ts';
import { log } from '../../core/log.ts';
import { selectName } from '../../database/lists/listedName.ts';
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

/** Returns an empty list if the list cannot be read, because the user can still use the rest of the page. */
const orNone = (list: Promise<readonly { id: Named['id']; name: string | null }[]>) =>
  list.then(
    (rows) => rows.map(({ id, name }) => ({ id, name: name ?? '' })),
    (error: unknown): Named[] => {
      log(error);
      return [];
    },
  );

/** Completes the list with the entries that the case already uses. */
async function withChosen(
  userId: Id,
  table: Parameters<typeof selectName>[0],
  list: Promise<readonly Named[]>,
  ...chosen: readonly (Id | null | undefined)[]
): Promise<readonly Named[]> {
  const entries = await list;
  const missing = new Set(chosen.filter((id) => Number(id) && !entries.some((one) => isSameId(one.id, id))));
  const named = [...missing].map(async (id = '') => ({
    id: id ?? '',
    name: (await selectName(table, userId, id ?? '').catch(log)) ?? String(id),
  }));
  return [...entries, ...(await Promise.all(named))];
}

export async function readShippingLists(openCase: OpenCase): Promise<ShippingLists> {
  const { userId, branch, settings, record } = openCase;
  const { shippingInstructions: local, loanerBankRequest: request } = record;
  const [addresses, localMethods, loanerBankMethods] = await Promise.all([
    withChosen(
      userId,
      'addresses',
      orNone(getShipTo(openCase)),
      local?.shipToAddressId,
      request?.shipToAddressId,
    ),
    withChosen(
      userId,
      'shippingMethods',
      orNone(shippingMethods.selectByBranchId(userId, branch.id)),
      local?.shippingMethodId,
    ),
    withChosen(
      userId,
      'loanerBankShippingMethods',
      orNone(loanerBankShippingMethods.selectByBranchId(userId, settings.defaultLoanerBankBranchId ?? '')),
      request?.shippingMethodId,
    ),
  ]);
  return { addresses, localMethods, loanerBankMethods };
}
