/** The pages on which the user chooses the hospital, the procedure and the representatives of a case. */
import {
  chooseCoverageRep,
  chooseHospital,
  chooseProcedure,
  chooseSalesRep,
} from '../../bl/case/caseChoices.ts';
import { isNewCase, type Named } from '../../bl/case/openCase.ts';
import { pickLists } from '../../bl/lists/pickLists.ts';
import { coverageRep, hospital, procedure } from '../../bl/lists/referenceLookUps.ts';
import { type Id, isSameId } from '../../core/id.ts';
import { label } from '../../core/labels.ts';
import { pickerPage } from './pickerPage.ts';

/**
 * An `id` of '' means that nothing is chosen yet. This is tested first, so an empty choice marks
 * no row, not even the coverage representative with the id 0.
 */
const isChosen = (chosen: Named, id: Id) => chosen.id !== '' && isSameId(chosen.id, id);

export const hospitalPage = pickerPage({
  id: 'caseDetailList_hospital',
  backId: 'btnCaseDetailListHospitalBack',
  heading: 'a_hospital',
  listId: 'ulCaseDetailListHospital',
  searchId: 'txt_hospital_narrow_result',
  dependsOn: 'salesRep',
  // The sales representative of the case decides which hospitals are requested. Each row belongs
  // to one hospital in one branch, so both numbers form its id: hospital 12 in branch 3 becomes
  // "12_3".
  async read(openCase) {
    const { record, branch } = openCase;
    const rows = await hospital.getHospitals(record.salesRep.id);
    return (
      rows
        // A posted case stays in its branch, so hospitals of other branches are left out.
        .filter(({ branchId }) => isNewCase(openCase) || isSameId(branchId, branch.id))
        .map((row) => ({
          id: `${row.id}_${row.branchId}`,
          name: row.name,
          note: row.branchName,
          // Both ids must match, because rows with the same hospital can differ in their branch.
          // The function reads `openCase` again at each call, so the mark still fits if a choice
          // has put another record or branch there.
          isChosen: () =>
            isChosen(openCase.record.hospital, row.id) && isSameId(row.branchId, openCase.branch.id),
          onChoose: () => chooseHospital(openCase, row),
        }))
    );
  },
});

export const procedurePage = pickerPage({
  id: 'caseDetailList_procedure',
  backId: 'btnCaseDetailListProcedureBack',
  heading: 'a_procedure',
  listId: 'ulCaseDetailListProcedure',
  searchId: 'txt_procedure_narrow_result',
  dependsOn: 'hospital',
  async read(openCase) {
    const { record, branch } = openCase;
    // Both the sales representative and the branch narrow this list, so it is read from the case
    // as it stands when `read` runs.
    const rows = await procedure.selectProcedureBySalesRepAndBranchId(record.salesRep.id, branch.id);
    return rows.map((row) => ({
      id: String(row.id),
      name: row.name,
      isChosen: () => isChosen(openCase.record.procedure, row.id),
      onChoose: () => chooseProcedure(openCase, row),
    }));
  },
});

export const salesRepPage = pickerPage({
  id: 'caseDetailList_salesRep',
  backId: 'btnCaseDetailListSalesRepBack',
  heading: 'lbl_srep',
  listId: 'ulCaseDetailListSalesRep',
  searchId: 'txt_salesRep_narrow_result',
  // The rows come from a list already in memory and don't depend on the case. `async` only gives
  // this function the same promise result as the other `read` functions.
  read: async (openCase) =>
    pickLists.salesReps.map((row) => ({
      id: String(row.id),
      name: row.name,
      isChosen: () => isChosen(openCase.record.salesRep, row.id),
      onChoose: () => chooseSalesRep(openCase, row),
    })),
});

export const coverageRepPage = pickerPage({
  id: 'caseDetailList_coverageRep',
  backId: 'btnCaseDetailListCoverageRepBack',
  heading: 'lbl_crep',
  listId: 'ulCaseDetailListCoverageRep',
  searchId: 'txt_coverageRep_narrow_result',
  async read(openCase) {
    const { userId, record, branch } = openCase;
    // Without a chosen sales representative, `id` is '' and the user's own id takes its place.
    const rows = await coverageRep.getCoverageReps1(record.salesRep.id || userId, branch.id);
    return rows.map(({ coverageRepId: id, coverageRepName }) => {
      // The id 0 stands for "not specified", so its name comes from the labels. The same `name`
      // goes to `chooseCoverageRep`, so the case receives the text that the row shows.
      const name = id === 0 ? label('lbl_case_coverage_rep_not_specified') : coverageRepName;
      return {
        id: String(id),
        name,
        isChosen: () => isChosen(openCase.record.coverageRep, id),
        onChoose: () => chooseCoverageRep(openCase, { id, name }),
      };
    });
  },
});
