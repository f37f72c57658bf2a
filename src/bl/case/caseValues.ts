/** The open case's record in the form in which the tables keep it, and from which it is sent. */
import { isSameId } from '../../core/id.ts';
import { unpackRecords } from '../../core/packedTexts.ts';
import type { CaseColumns } from '../../database/case/caseRecords.ts';
import type { OpenCase } from './openCase.ts';
import { packRecord } from './recordFields.ts';

/** The chosen product systems, each with the description under which the server knows it in this case. */
export function packProductSystems({ record, original, assignedProdSystems }: OpenCase): string {
  // A case may come with a selection that the pages don't show. It stays with its procedure until another is made, or
  // one is taken away.
  if (record.productSystems.length === 0) {
    const isSameProcedure = isSameId(record.procedure.id, original.procedure.id);
    return isSameProcedure && original.productSystems.length === 0 ? assignedProdSystems : '';
  }
  const descriptions = new Map(unpackRecords(assignedProdSystems).map(([id, name]) => [id, name]));
  return record.productSystems
    .map(({ id, categoryId, quantity }) =>
      [id, descriptions.get(String(id)) || 'null', categoryId, quantity].join('||'),
    )
    .join('~~');
}

/** What the case's own pages can change in its two rows. */
export function packEdited(openCase: OpenCase): CaseColumns {
  const { record, branch } = openCase;
  return {
    ...packRecord(record),
    assignedProdSystems: packProductSystems(openCase),
    branchId: branch.id,
    branchName: branch.name,
  };
}
