/** Whether a case could still be entered as it is: the company changes who may choose what. */
import type { Id } from '../../core/id.ts';
import { procedures } from '../../database/lists/procedures.ts';
import { prodSystemCats } from '../../database/lists/prodSystemCats.ts';
import { salesReps } from '../../database/lists/salesReps.ts';
import type { OpenCase } from './openCase.ts';

/** Ids joined by ",", with or without blanks. Without a list everything is allowed. */
const includes = (ids: Id | null, id: Id) =>
  ids === null ||
  String(ids)
    .split(',')
    .some((one) => one.trim() === String(id));

/**
 * True when the representatives of the case's branch no longer have its hospital, physician or procedure, or the
 * procedure no longer its product systems. Such a case cannot be copied.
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
