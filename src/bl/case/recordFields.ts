/**
 * The fields of a case, each described once: what a new case has in it, and how it stands in the case's rows. What has a
 * table of its own, and names that only the lists on the device know, are added by whoever reads the case.
 *
 * A new field of a case begins with its column in `database/schema/caseTables.ts`, the column's type in
 * `database/case/caseRecords.ts`, its value in `CaseRecord` (`openCase.ts`) and its line here: then it is downloaded,
 * opened and stored. `synchronization/case/uploadedCase.ts` sends it, and `ui/case/caseFields.ts` shows it.
 * `devserver/data/surgicalCase.ts` and `devserver/services/` give it to the sample company. The compiler names what is
 * missing, down to the entry in `test/logic/caseRoad.test.ts` that follows the field onto the next device.
 *
 * It does not name three places. Without a line in `synchronization/case/planFields.ts`, what somebody else has made of
 * the field meanwhile is replaced without a word. `newCase.ts` says what a copy takes, and `lockedFields.ts` who may not
 * change it.
 */
import { packDate, packedDay, unpackDate } from '../../core/dates.ts';
import type { Id } from '../../core/id.ts';
import { unpackRecords } from '../../core/packedTexts.ts';
import { substitudeAmpersands } from '../../core/text.ts';
import type { UnconfirmedCase } from '../../database/case/caseDetails.ts';
import { type CaseColumns, revisionAnswer } from '../../database/case/caseRecords.ts';
import { type CaseRecord, type ChosenProductSystem, type Named, noChoice } from './openCase.ts';

/** The tables hold this day for a case without a date. */
const noDate = '1900-01-01';

export const surgeryMoment = ({ surgeryDate, surgeryTime }: CaseRecord): string =>
  `${surgeryDate || noDate} ${surgeryTime || '00:00'}`;

/** "||" would make it look like the notes that come from the server. */
export const packNotes = (notes: string) => notes.replace(/\|(?=\|)/g, '| ').replaceAll('\n', '&#10;');

const unpackNotes = (notes: string) => notes.replaceAll('&#10;', '\n');

interface Field<Value> {
  /** In a new case. */
  readonly empty: Value;
  /** From the case's rows; without it the field is empty in every case that is opened. */
  readonly read?: (stored: UnconfirmedCase) => Value;
  /** For the case's rows. */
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
  // Both are one column.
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
    // Nobody has been chosen, which the server tells from "Not Specified".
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
    // The server's "0" is no card.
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
    // Otherwise they are the notes that the server has already. That of a case which is only checked waits.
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
