/** The fields of what is planned for a surgery, as they are changed, locked and brought together: each as a whole. */
import type { CaseColumns } from '../../database/case/caseRecords.ts';

type Column = keyof CaseColumns;

interface PlanField {
  /** Key of its name for the user. */
  readonly name: string;
  readonly columns: readonly Column[];
  /** What makes sense with these alone: from the server beside one from here it would be another case. */
  readonly with?: readonly Column[];
  /** What of them the user reads; none for a number that only the tables know. */
  readonly shown?: Column;
}

const fields = {
  caseStatus: { name: 'lbl_case_status', columns: ['caseStatusID'], with: ['caseCanceledCode'] },
  coverageRep: { name: 'lbl_coverage_representative', columns: ['coverageRepId'] },
  hospital: {
    name: 'lbl_case_hospital',
    columns: ['hospitalID'],
    with: ['hospitalName', 'branchId', 'branchName'],
    shown: 'hospitalName',
  },
  physician: {
    name: 'lbl_case_physician',
    columns: ['physicianID'],
    with: ['physicianName'],
    shown: 'physicianName',
  },
  procedure: {
    name: 'lbl_case_procedure',
    columns: ['procTypeID'],
    with: ['procedureName'],
    shown: 'procedureName',
  },
  caseIdentifier: { name: 'lbl_case_identifier', columns: ['patient'], shown: 'patient' },
  age: { name: 'lbl_age', columns: ['ageOfPatient'], shown: 'ageOfPatient' },
  gender: { name: 'lbl_gender', columns: ['sex'], shown: 'sex' },
  revisionSurgery: { name: 'lbl_revision_surgery', columns: ['isRevisionSurgery', 'manufacturerRevisionId'] },
  manufacturerCaseId: {
    name: 'lbl_manuf_case_id',
    columns: ['manufacturerCaseNamedValue'],
    shown: 'manufacturerCaseNamedValue',
  },
  freight: { name: 'lbl_freight', columns: ['freight'], shown: 'freight' },
} as const satisfies Readonly<Record<string, PlanField>>;

/** Those of one or several columns; the others are brought together in ways of their own. */
export const planFields = Object.entries(fields) as readonly (readonly [keyof typeof fields, PlanField])[];

export const columnsOf = ({ columns, with: others = [] }: PlanField): readonly Column[] => [
  ...columns,
  ...others,
];

export type PlanFieldName =
  keyof typeof fields | 'surgeryDate' | 'surgeryTime' | 'productSystems' | 'removedItems' | 'po';
