/** The product systems that a case requests, by category. A system that is requested in two categories counts twice. */
import { appLanguage } from '../../core/appLanguage.ts';
import { type Id, isSameId } from '../../core/id.ts';
import { sortByKeyDesc } from '../../core/lists.ts';
import { cleanCSV } from '../../core/text.ts';
import { type ProdSystemCat, prodSystemCats } from '../../database/lists/prodSystemCats.ts';
import { productSystems } from '../../database/lists/productSystems.ts';
import { salesReps } from '../../database/lists/salesReps.ts';
import {
  type CaseRecord,
  type ChosenProductSystem,
  changeCase,
  type Named,
  noChoice,
  type OpenCase,
} from './openCase.ts';

/** Stores product systems or items that the user has chosen by hand, and removes the preference card from the case. */
export function changeNeeds(openCase: OpenCase, values: Partial<CaseRecord>): void {
  openCase.needsOrigin = { ...openCase.needsOrigin, isByHand: true };
  changeCase(openCase, { ...values, preference: noChoice }, 'prodSys');
}

/**
 * Clears the product systems, and the address and method of their shipping. The recipient and the arrival date stay. A
 * request that the loaner bank already has is not changed.
 */
export function clearProductSystem({
  loanerBankRequest: request,
  shippingInstructions: shipping,
}: CaseRecord): Partial<CaseRecord> {
  const nowhere = { shipToAddressId: '', shippingMethodId: '' };
  return {
    productSystems: [],
    loanerBankRequest: request && !request.id ? { ...request, ...nowhere } : request,
    shippingInstructions: shipping && { ...shipping, ...nowhere },
  };
}

export const countSystems = (systems: readonly ChosenProductSystem[]): number =>
  systems.reduce((sum, { quantity }) => sum + quantity, 0);

export const systemsOf = ({ record }: OpenCase, categoryId: Id): readonly ChosenProductSystem[] =>
  record.productSystems.filter((system) => isSameId(system.categoryId, categoryId));

/** Returns the categories of the procedure, in the order that the branch has set. */
export const readCategories = ({
  userId,
  branch,
  productSystemCategoryIds,
}: OpenCase): Promise<ProdSystemCat[]> =>
  prodSystemCats.selectByProcedureCategory(userId, branch.id, productSystemCategoryIds.join(','));

/** Reads a list of ids, for example "411 , 412". */
export const readIds = (text: string): readonly string[] => cleanCSV(text.replaceAll(' ', ''));

/**
 * Returns the product systems that the sales representative can request in a category, and those that the case already
 * requests there, even if they are no longer offered.
 */
export async function readSystems(openCase: OpenCase, category: ProdSystemCat): Promise<readonly Named[]> {
  const { userId, record, branch } = openCase;
  const chosen = systemsOf(openCase, category.id);
  const ofCategory = readIds(category.productSystemIDs);
  const ofRep = readIds(await salesReps.selectProductSystemBySalesRepId(record.salesRep.id));
  const offered = ofRep.filter((id) => ofCategory.includes(id)).join(',');
  const lists = await Promise.all([
    productSystems.selectByProductsByBranchId(userId, offered, branch.id),
    productSystems.selectByProducts(userId, chosen.map(({ id }) => id).join(',')),
  ]);
  const found = new Map<string, Named>();
  for (const { id, name } of [...lists.flat(), ...chosen]) {
    if (!found.has(String(id))) found.set(String(id), { id, name });
  }
  return sortByKeyDesc([...found.values()], 'name', appLanguage());
}

const changeSystems = (openCase: OpenCase, productSystems: readonly ChosenProductSystem[]): void =>
  changeNeeds(openCase, { productSystems });

const stands =
  (category: Named, { id }: Named) =>
  (system: ChosenProductSystem) =>
    isSameId(system.categoryId, category.id) && isSameId(system.id, id);

export function addSystem(openCase: OpenCase, category: Named, { id, name }: Named): void {
  const systems = openCase.record.productSystems;
  if (systems.some(stands(category, { id, name }))) return;
  const system = { id, name, categoryId: category.id, categoryName: category.name, quantity: 1 };
  changeSystems(openCase, [...systems, system]);
}

export function removeSystem(openCase: OpenCase, category: Named, system: Named): void {
  const isIt = stands(category, system);
  changeSystems(
    openCase,
    openCase.record.productSystems.filter((one) => !isIt(one)),
  );
}

export function setSystemQuantity(
  openCase: OpenCase,
  category: Named,
  system: Named,
  quantity: number,
): void {
  const isIt = stands(category, system);
  changeSystems(
    openCase,
    openCase.record.productSystems.map((one) => (isIt(one) ? { ...one, quantity } : one)),
  );
}
