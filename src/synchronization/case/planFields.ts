/**
 * Lists fields of a case, with the columns that store each field. All columns of a field are locked and merged
 * together.
 */
import { CASE_STATUS_CODE } from '../../core/enums.ts';
import { label } from '../../core/labels.ts';
import type { CaseColumns } from '../../database/case/caseRecords.ts';

type Column = keyof CaseColumns;

/** The columns of a case, and the name of its coverage representative, which the tables do not contain. */
export type NamedCase = CaseColumns & { readonly coverageRepName: string };

function nameStatus({ caseStatusID }: NamedCase): string {
  const [name] = Object.entries(CASE_STATUS_CODE).find(([, id]) => id === Number(caseStatusID)) ?? [''];
  return label(`lbl.${name.toLowerCase()}`);
}

const nameAnswer = ({ isRevisionSurgery }: NamedCase) =>
  isRevisionSurgery === null ? '' : label(isRevisionSurgery === 1 ? 'lbl_yes' : 'lbl_no');

interface PlanField {
  /** The label key of the field's name. */
  readonly name: string;
  readonly columns: readonly Column[];
  /** Columns that are merged together with `columns`, for example the hospital's name with its id. */
  readonly with?: readonly Column[];
  /** Returns the field's value as text for the user. */
  readonly describe: (one: NamedCase) => unknown;
}

const fields = {
  caseStatus: {
    name: 'lbl_case_status',
    columns: ['caseStatusID'],
    with: ['caseCanceledCode'],
    describe: nameStatus,
  },
  coverageRep: {
    name: 'lbl_coverage_representative',
    columns: ['coverageRepId'],
    describe: ({ coverageRepName }) => coverageRepName,
  },
  hospital: {
    name: 'lbl_case_hospital',
    columns: ['hospitalID'],
    with: ['hospitalName', 'branchId', 'branchName'],
    describe: ({ hospitalName }) => hospitalName,
  },
  physician: {
    name: 'lbl_case_physician',
    columns: ['physicianID'],
    with: ['physicianName'],
    describe: ({ physicianName }) => physicianName,
  },
  procedure: {
    name: 'lbl_case_procedure',
    columns: ['procTypeID'],
    with: ['procedureName'],
    describe: ({ procedureName }) => procedureName,
  },
  caseIdentifier: { name: 'lbl_case_identifier', columns: ['patient'], describe: ({ patient }) => patient },
  age: { name: 'lbl_age', columns: ['ageOfPatient'], describe: ({ ageOfPatient }) => ageOfPatient },
  gender: { name: 'lbl_gender', columns: ['sex'], describe: ({ sex }) => sex },
  revisionSurgery: {
    name: 'lbl_revision_surgery',
    columns: ['isRevisionSurgery', 'manufacturerRevisionId'],
    describe: nameAnswer,
  },
  manufacturerCaseId: {
    name: 'lbl_manuf_case_id',
    columns: ['manufacturerCaseNamedValue'],
    describe: ({ manufacturerCaseNamedValue }) => manufacturerCaseNamedValue,
  },
  freight: { name: 'lbl_freight', columns: ['freight'], describe: ({ freight }) => freight },
} as const satisfies Readonly<Record<string, PlanField>>;

/** The fields that are compared column by column. `mergePlan` compares all other fields, such as the date. */
export const planFields = Object.entries(fields) as readonly (readonly [keyof typeof fields, PlanField])[];

export const columnsOf = ({ columns, with: others = [] }: PlanField): readonly Column[] => [
  ...columns,
  ...others,
];

export type PlanFieldName =
  keyof typeof fields | 'surgeryDate' | 'surgeryTime' | 'productSystems' | 'systems' | 'removedItems' | 'po';
