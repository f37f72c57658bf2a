/** The open case's record in the form in which the tables keep it, and from which it is sent. */
import dayjs from 'dayjs';
import { packDate } from '../../core/dates.ts';
import { CASE_STATUS_CODE } from '../../core/enums.ts';
import { isSameId } from '../../core/id.ts';
import { unpackRecords } from '../../core/packedTexts.ts';
import type { FullCaseValues } from '../../database/case/caseDetailFull.ts';
import type { HeaderValues } from '../../database/case/caseHeaderRows.ts';
import type { ShippingInstructions } from '../../database/case/caseShippingInstructions.ts';
import type { CaseRecord, OpenCase } from './openCase.ts';

/** The tables hold this day for a case without a date. */
export const noDate = '1900-01-01';

export const surgeryMoment = ({ surgeryDate, surgeryTime }: CaseRecord): string =>
  `${surgeryDate || noDate} ${surgeryTime || '00:00'}`;

/** "||" would make it look like the notes that come from the server. */
export const packNotes = (notes: string) => notes.replace(/\|(?=\|)/g, '| ').replaceAll('\n', '&#10;');

export const unpackNotes = (notes: string) => notes.replaceAll('&#10;', '\n');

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

/** A reconciled case for which something is still to come counts as new. */
export function storedStatus(
  { caseStatusID }: CaseRecord,
  productSystems: string,
  hasTempKits: boolean,
): number {
  const isOpenAgain = caseStatusID === CASE_STATUS_CODE.RECONCILED && (productSystems !== '' || hasTempKits);
  return isOpenAgain ? CASE_STATUS_CODE.NEW : caseStatusID;
}

/** Without a date of its own a shipment arrives in time by itself, unless it is too late for that: then at once. */
export function shippingToStore(
  { record, settings }: OpenCase,
  caseStatusID: number,
): ShippingInstructions | undefined {
  const instructions = record.shippingInstructions;
  if (caseStatusID === CASE_STATUS_CODE.RECONCILED)
    return instructions && { ...instructions, arriveByDate: '' };
  if (instructions?.arriveByDate) return instructions;
  const days = Number(settings.arriveByDaysPriorToSurgeryDate) || 0;
  const isLate = dayjs(record.surgeryDate || noDate)
    .subtract(days * 24, 'hour')
    .isBefore(dayjs(), 'second');
  return isLate ? { ...instructions, arriveByDate: packDate(new Date()) } : instructions;
}

const switches = new Map<boolean | null, 0 | 1>([
  [true, 1],
  [false, 0],
]);

/** The values of the case's two rows. */
export function packCase(openCase: OpenCase, id: number) {
  const { record, branch } = openCase;
  return {
    id,
    caseStatusID: record.caseStatusID,
    salesRepID: record.salesRep.id,
    coverageRepId: record.coverageRep.id || 0,
    procDateTime: packDate(surgeryMoment(record)),
    hospitalID: record.hospital.id,
    hospitalName: record.hospital.name,
    physicianID: record.physician.id,
    physicianName: record.physician.name,
    procTypeID: record.procedure.id,
    procedureName: record.procedure.name,
    assignedProdSystems: packProductSystems(openCase),
    productSystems: record.productSystems
      .map(({ categoryId, categoryName, id, name, quantity }) =>
        [categoryId, categoryName, id, name, quantity].join('||'),
      )
      .join('~~'),
    patient: record.caseIdentifier.id,
    dob: '',
    sex: record.caseIdentifier.genderKey,
    ageOfPatient: record.caseIdentifier.age,
    po: record.po,
    notes: packNotes(record.notes),
    freight: record.freight,
    totalPrice: record.totalPrice,
    survey: record.survey,
    noSave: '*',
    isRevisionSurgery: switches.get(record.isRevisionSurgery) ?? null,
    manufacturerCaseNamedValue: record.manufacturerCaseId,
    manufacturerRevisionId: record.manufRevised.id,
    usageStatus: 0,
    caseCanceledCode: record.caseCanceledCode,
    branchId: branch.id,
    branchName: branch.name,
    physicianPreferenceId: record.preference.id,
    isConfirmed: openCase.isConfirmed,
  } satisfies HeaderValues & FullCaseValues;
}
