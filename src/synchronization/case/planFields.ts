/** The fields of what is planned for a surgery, as they are changed, locked and brought together: each as a whole. */
import { CASE_STATUS_CODE } from '../../core/enums.ts';
import { label } from '../../core/labels.ts';
import type { CaseColumns } from '../../database/case/caseRecords.ts';

type Column = keyof CaseColumns;

/** A case of either side. The tables of cases have no name for a coverage representative. */
export type NamedCase = CaseColumns & { readonly coverageRepName: string };

function nameStatus({ caseStatusID }: NamedCase): string {
  const [name] = Object.entries(CASE_STATUS_CODE).find(([, id]) => id === Number(caseStatusID)) ?? [''];
  return label(`lbl.${name.toLowerCase()}`);
}

const nameAnswer = ({ isRevisionSurgery }: NamedCase) =>
  isRevisionSurgery === null ? '' : label(isRevisionSurgery === 1 ? 'lbl_yes' : 'lbl_no');

interface PlanField {
  /** Key of its name for the user. */
  readonly name: string;
  readonly columns: readonly Column[];
  /** What makes sense with these alone: from the server beside one from here it would be another case. */
  readonly with?: readonly Column[];
  /** What of them the user reads. */
  readonly words: (one: NamedCase) => unknown;
}

const fields = {
  caseStatus: {
    name: 'lbl_case_status',
    columns: ['caseStatusID'],
    with: ['caseCanceledCode'],
    words: nameStatus,
  },
  coverageRep: {
    name: 'lbl_coverage_representative',
    columns: ['coverageRepId'],
    words: ({ coverageRepName }) => coverageRepName,
  },
  hospital: {
    name: 'lbl_case_hospital',
    columns: ['hospitalID'],
    with: ['hospitalName', 'branchId', 'branchName'],
    words: ({ hospitalName }) => hospitalName,
  },
  physician: {
    name: 'lbl_case_physician',
    columns: ['physicianID'],
    with: ['physicianName'],
    words: ({ physicianName }) => physicianName,
  },
  procedure: {
    name: 'lbl_case_procedure',
    columns: ['procTypeID'],
    with: ['procedureName'],
    words: ({ procedureName }) => procedureName,
  },
  caseIdentifier: { name: 'lbl_case_identifier', columns: ['patient'], words: ({ patient }) => patient },
  age: { name: 'lbl_age', columns: ['ageOfPatient'], words: ({ ageOfPatient }) => ageOfPatient },
  gender: { name: 'lbl_gender', columns: ['sex'], words: ({ sex }) => sex },
  revisionSurgery: {
    name: 'lbl_revision_surgery',
    columns: ['isRevisionSurgery', 'manufacturerRevisionId'],
    words: nameAnswer,
  },
  manufacturerCaseId: {
    name: 'lbl_manuf_case_id',
    columns: ['manufacturerCaseNamedValue'],
    words: ({ manufacturerCaseNamedValue }) => manufacturerCaseNamedValue,
  },
  freight: { name: 'lbl_freight', columns: ['freight'], words: ({ freight }) => freight },
} as const satisfies Readonly<Record<string, PlanField>>;

/** Those of one or several columns; the others are brought together in ways of their own. */
export const planFields = Object.entries(fields) as readonly (readonly [keyof typeof fields, PlanField])[];

export const columnsOf = ({ columns, with: others = [] }: PlanField): readonly Column[] => [
  ...columns,
  ...others,
];

export type PlanFieldName =
  keyof typeof fields | 'surgeryDate' | 'surgeryTime' | 'productSystems' | 'systems' | 'removedItems' | 'po';
