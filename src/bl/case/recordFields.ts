/**
 * Describes each field of a case: its value in a new case, and its columns in the rows of a stored case. Fields with
 * tables of their own, and names that are only in lists on the device, are read elsewhere.
 *
 * To add a field to a case:
 *
 * - Add the column in `database/schema/caseTables.ts`, and its type in `database/case/caseRecords.ts`.
 * - Add the field to `CaseRecord` in `openCase.ts`, and describe it here. The field is then downloaded, opened and
 *   stored.
 * - Send the field: add its parameter in `synchronization/services.ts`, and its value in
 *   `synchronization/case/uploadedCase.ts`.
 * - Add the field to the sample company, in `devserver/data/surgicalCase.ts` and `devserver/services/`.
 * - Add an entry for the field in `test/logic/caseRoad.test.ts`.
 *
 * Once the field is in `CaseRecord`, the compiler reports a missing description and a missing entry in the test. The
 * test fails until the other steps above are done. Neither the compiler nor a test reports these steps if they are
 * missing:
 *
 * - Show the field in `ui/case/caseFields.ts`. Its label is in `bundle/ApplicationResources_en.properties`.
 * - Protect somebody else's change of the field in `synchronization/case/planFields.ts`.
 * - If the field can be locked, add it to `CaseField` in `statusRules.ts`, and to the lists in `lockedFields.ts`.
 * - If a copied case must have the same value, copy the field in `newCase.ts`.
 */
import { packDate, packedDay, unpackDate } from '../../core/dates.ts';
import type { Id } from '../../core/id.ts';
import { unpackRecords } from '../../core/packedTexts.ts';
import { substitudeAmpersands } from '../../core/text.ts';
import type { UnconfirmedCase } from '../../database/case/caseDetails.ts';
import { type CaseColumns, revisionAnswer } from '../../database/case/caseRecords.ts';
import { type CaseRecord, type ChosenProductSystem, type Named, noChoice } from './openCase.ts';

/** The day that the tables contain for a case without a surgery date. */
const noDate = '1900-01-01';

export const surgeryMoment = ({ surgeryDate, surgeryTime }: CaseRecord): string =>
  `${surgeryDate || noDate} ${surgeryTime || '00:00'}`;

/** Packs a note for the tables. A space is added to "||", because a text with "||" counts as notes from the server. */
export const packNotes = (notes: string) => notes.replace(/\|(?=\|)/g, '| ').replaceAll('\n', '&#10;');

const unpackNotes = (notes: string) => notes.replaceAll('&#10;', '\n');

interface Field<Value> {
  /** The value in a new case. */
  readonly empty: Value;
  /** Reads the value from the rows of a stored case. Without this function, the field of an opened case is empty. */
  readonly read?: (stored: UnconfirmedCase) => Value;
  /** Converts the value to columns for the rows of a stored case. */
  readonly pack?: (value: Value, record: CaseRecord) => CaseColumns;
}

const named = (id: Id | null, name: string | null): Named => ({ id: id ?? '', name: name ?? '' });

const readDay = (stored: UnconfirmedCase) => {
  const day = packedDay(stored.procDateTime);
  return day === noDate ? '' : day;
};

const readSystems = ({ productSystems }: UnconfirmedCase): ChosenProductSystem[] =>
  unpackRecords(productSystems).map(([categoryId = '', categoryName = '', id = '', name = '', quantity]) => ({
    categoryId,
    categoryName,
    id,
    name,
    quantity: Number(quantity) || 0,
  }));

const packSystems = (systems: readonly ChosenProductSystem[]) =>
  systems
    .map(({ categoryId, categoryName, id, name, quantity }) =>
      [categoryId, categoryName, id, name, quantity].join('||'),
    )
    .join('~~');

const genders = ['M', 'F', 'U'] as const;
const noIdentifier: CaseRecord['caseIdentifier'] = { id: '', age: '', genderKey: 'U' };

const switches = new Map<boolean | null, 0 | 1>([
  [true, 1],
  [false, 0],
]);

const fields: { readonly [Name in keyof CaseRecord]: Field<CaseRecord[Name]> } = {
  caseStatusID: {
    empty: 0,
    read: ({ caseStatusID }) => Number(caseStatusID),
    pack: (caseStatusID) => ({ caseStatusID }),
  },
  caseCanceledCode: {
    empty: '',
    read: ({ caseCanceledCode }) => caseCanceledCode ?? '',
    pack: (caseCanceledCode) => ({ caseCanceledCode }),
  },
  survey: { empty: 0, read: ({ survey }) => survey ?? 0, pack: (survey) => ({ survey }) },
  // The column `procDateTime` contains both the date and the time.
  surgeryDate: {
    empty: '',
    read: readDay,
    pack: (_, record) => ({ procDateTime: packDate(surgeryMoment(record)) }),
  },
  surgeryTime: { empty: '', read: (stored) => unpackDate(stored.procDateTime)?.format('HH:mm') ?? '' },
  salesRep: {
    empty: noChoice,
    read: ({ salesRepID }) => named(salesRepID, ''),
    pack: ({ id }) => ({ salesRepID: id }),
  },
  coverageRep: {
    // -1 means that the user has chosen nobody yet. The server distinguishes this from 0, which means "Not Specified".
    empty: { id: -1, name: '' },
    read: ({ coverageRepId }) => named(coverageRepId ?? 0, ''),
    pack: ({ id }) => ({ coverageRepId: id || 0 }),
  },
  hospital: {
    empty: noChoice,
    read: ({ hospitalID, hospitalName }) => named(hospitalID, hospitalName),
    pack: ({ id, name }) => ({ hospitalID: id, hospitalName: name }),
  },
  physician: {
    empty: noChoice,
    read: ({ physicianID, physicianName }) => named(physicianID, physicianName),
    pack: ({ id, name }) => ({ physicianID: id, physicianName: name }),
  },
  procedure: {
    empty: noChoice,
    read: ({ procTypeID, procedureName }) => named(procTypeID, procedureName),
    pack: ({ id, name }) => ({ procTypeID: id, procedureName: name }),
  },
  productSystems: {
    empty: [],
    read: readSystems,
    pack: (systems) => ({ productSystems: packSystems(systems) }),
  },
  requestedItems: { empty: [] },
  preference: {
    empty: noChoice,
    // The server sends "0" if the case has no card.
    read: ({ physicianPreferenceId }) =>
      Number(physicianPreferenceId) ? named(physicianPreferenceId, '') : noChoice,
    pack: ({ id }) => ({ physicianPreferenceId: id }),
  },
  createPreference: { empty: 'No' },
  newPreferenceName: { empty: '' },
  caseIdentifier: {
    empty: noIdentifier,
    read: ({ patient, ageOfPatient, sex }) => ({
      id: substitudeAmpersands(patient),
      age: ageOfPatient === null || ageOfPatient === 'null' ? '' : String(ageOfPatient),
      genderKey: genders.find((key) => key === sex) ?? 'U',
    }),
    pack: ({ id, age, genderKey }) => ({ patient: id, dob: '', ageOfPatient: age, sex: genderKey }),
  },
  isRevisionSurgery: {
    empty: null,
    read: revisionAnswer,
    pack: (answer) => ({ isRevisionSurgery: switches.get(answer) ?? null }),
  },
  manufRevised: {
    empty: { id: null, name: '' },
    read: (stored) => ({ id: revisionAnswer(stored) ? stored.manufacturerRevisionId : null, name: '' }),
    pack: ({ id }) => ({ manufacturerRevisionId: id }),
  },
  manufacturerCaseId: {
    empty: '',
    read: ({ manufacturerCaseNamedValue }) => manufacturerCaseNamedValue ?? '',
    pack: (id) => ({ manufacturerCaseNamedValue: id.trim() && id }),
  },
  po: { empty: '', read: ({ po }) => po ?? '', pack: (po) => ({ po }) },
  notes: {
    empty: '',
    // Only read a note that still has to be sent. This includes the note of a case that was only sent for a kit check.
    read: ({ noSave, isConfirmed, notes }) =>
      (noSave === '*' || isConfirmed === 0) && !notes?.includes('||') ? unpackNotes(notes ?? '') : '',
    pack: (notes) => ({ notes: packNotes(notes) }),
  },
  freight: { empty: 0, read: ({ freight }) => freight ?? 0, pack: (freight) => ({ freight }) },
  totalPrice: {
    empty: 0,
    read: ({ totalPrice }) => totalPrice ?? 0,
    pack: (totalPrice) => ({ totalPrice }),
  },
  loanerBankRequest: { empty: undefined },
  shippingInstructions: { empty: undefined },
};

type AnyField = Field<CaseRecord[keyof CaseRecord]>;

const described = Object.entries(fields) as unknown as readonly [keyof CaseRecord, AnyField][];

export const emptyRecord = Object.fromEntries(
  described.map(([name, { empty }]) => [name, empty]),
) as unknown as CaseRecord;

export const readRecord = (stored: UnconfirmedCase): CaseRecord =>
  Object.fromEntries(
    described.map(([name, { empty, read }]) => [name, read ? read(stored) : empty]),
  ) as unknown as CaseRecord;

export const packRecord = (record: CaseRecord): CaseColumns =>
  Object.assign({}, ...described.map(([name, { pack }]) => pack?.(record[name], record)));
