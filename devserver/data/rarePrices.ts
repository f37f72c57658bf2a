/** Adds rare prices that developers should see: caps, explants, equal units, and units sold at their list price. */
import { branches } from './branches.ts';
import type { SurgicalCase, UsageLine } from './surgicalCase.ts';

/** The app recognises these codes by their ids, so the ids are the same in every branch. */
const cappedPrice = 48_300_033;
const explanted = 731_873_282;

export const fixedPriceCodes = branches.flatMap(({ branchId }) => [
  { id: cappedPrice, name: 'Capped price', branchId, type: '1' },
  { id: explanted, name: 'Explanted', branchId, type: '1' },
]);

/** The first lines of the usage: a primary cap, a bill of materials with a price set by a cap, and an explant. */
const rareValues: readonly Partial<UsageLine>[] = [
  { capTypeId: 1 },
  { capTypeId: 3, priceException: cappedPrice },
  { priceException: explanted },
];

/** Makes all other lines equal to the last one. Their company requires a reason for each price that differs. */
export function addRarePrices(surgicalCase: SurgicalCase): void {
  const last = surgicalCase.usage.at(-1);
  if (!last) return;
  const equal = { ...last, price: last.listPrice, companyId: 83 };
  surgicalCase.usage = surgicalCase.usage.map((line, index) => {
    const rare = rareValues[index];
    return rare ? { ...line, ...rare } : { ...equal, id: line.id };
  });
  surgicalCase.companyOrders.set(equal.companyId, '');
}
