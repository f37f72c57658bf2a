/** Converts the record of the open case to the form in which the tables store it and the server receives it. */
import { isSameId } from '../../core/id.ts';
import { unpackRecords } from '../../core/packedTexts.ts';
import type { CaseColumns } from '../../database/case/caseRecords.ts';
import type { OpenCase } from './openCase.ts';
import { packRecord } from './recordFields.ts';

/** Packs the chosen product systems, each with the description that the server has sent for it. */
export function packProductSystems({ record, original, assignedProdSystems }: OpenCase): string {
  // The server may have product systems that the pages do not show. Keep them until the user changes the procedure.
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

/** Returns all columns that the pages of the case can change. */
export function packEdited(openCase: OpenCase): CaseColumns {
  const { record, branch } = openCase;
  return {
    ...packRecord(record),
    assignedProdSystems: packProductSystems(openCase),
    branchId: branch.id,
    branchName: branch.name,
  };
}
