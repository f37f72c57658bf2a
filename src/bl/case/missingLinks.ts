/** Checks whether users could still choose everything that a case contains. The company may have changed its lists. */
import type { Id } from '../../core/id.ts';
import { procedures } from '../../database/lists/procedures.ts';
import { prodSystemCats } from '../../database/lists/prodSystemCats.ts';
import { salesReps } from '../../database/lists/salesReps.ts';
import type { OpenCase } from './openCase.ts';

/** True if `ids` contains the id. `ids` is a text such as "12, 13", or null if all ids are allowed. */
const includes = (ids: Id | null, id: Id) =>
  ids === null ||
  String(ids)
    .split(',')
    .some((one) => one.trim() === String(id));

/**
 * True if the hospital, physician, procedure or a product system can no longer be chosen. Such a case cannot be copied.
 */
export async function hasMissingLinks({ userId, branch, record }: OpenCase): Promise<boolean> {
  const { hospital, physician, procedure, productSystems } = record;
  const categoryIds = productSystems.map(({ categoryId }) => categoryId).join(',');
  const [linked, procedureRows, categories] = await Promise.all([
    salesReps.selectSalesRepByUserIdAndBranchId(userId, branch.id),
    procedures.selectByProcIDAndBranchId(procedure.id, branch.id, userId),
    prodSystemCats.selectByProcedureCategory(userId, branch.id, categoryIds),
  ]);
  const isLinked = ({ id, categoryId }: (typeof productSystems)[number]) =>
    procedureRows.some((row) => includes(row.productSystemCategoryIDs ?? '', categoryId)) &&
    categories.some((category) => includes(category.productSystemIDs, id));
  return !(
    includes(linked.hospitalIds, hospital.id) &&
    includes(linked.physicianIds, physician.id) &&
    includes(linked.procedureIds, procedure.id) &&
    productSystems.every(isLinked)
  );
}
