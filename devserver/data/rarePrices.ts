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

/** The first ones: a primary cap, and a bill of materials. */
const rareValues: readonly Partial<UsageLine>[] = [
  { capTypeId: 1 },
  { priceException: cappedPrice },
  { capTypeId: 3 },
  { priceException: explanted },
];

/** The last line, from no kit, stands for three units. They belong to a company that wants every difference explained. */
export function addRarePrices(surgicalCase: SurgicalCase): void {
  const lines = surgicalCase.usage.map((line, index) => ({ ...line, ...rareValues[index] }));
  const last = lines.pop();
  if (!last) return;
  const atListPrice = { ...last, price: last.listPrice, companyId: 83 };
  surgicalCase.usage = [...lines, ...[last.id, 490_001, 490_002].map((id) => ({ ...atListPrice, id }))];
  surgicalCase.companyOrders.set(83, '');
}
