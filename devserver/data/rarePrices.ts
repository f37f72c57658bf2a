/** What is rare among prices, and must be seen: caps, explants, equal units, units sold at list price. */
import { branches } from './branches.ts';
import type { SurgicalCase, UsageLine } from './surgicalCase.ts';

/** Codes that the app knows by their ids, so every branch has them under the same. */
const cappedPrice = 48_300_033;
const explanted = 731_873_282;

export const fixedPriceCodes = branches.flatMap(({ branchId }) => [
  { id: cappedPrice, name: 'Capped price', branchId, type: '1' },
  { id: explanted, name: 'Explanted', branchId, type: '1' },
]);

/** The first lines: a primary cap, a bill of materials whose price a cap has set, and an explant. */
const rareValues: readonly Partial<UsageLine>[] = [
  { capTypeId: 1 },
  { capTypeId: 3, priceException: cappedPrice },
  { priceException: explanted },
];

/** All others are units of the last one, of a company that wants every difference explained. */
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
