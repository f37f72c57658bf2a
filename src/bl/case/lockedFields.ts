/** Decides which fields of the open case are locked by its status, by its usage, or by the permissions of the user. */
import { CASE_STATUS_CODE, isUsagePassedOn, USAGE_STATUS, USER_PERMISSION } from '../../core/enums.ts';
import { upperBorderId } from '../../database/unsentCases.ts';
import type { FindLocked } from '../../synchronization/case/comparedPlans.ts';
import { takesLoanerBankRequest } from './loanerBank.ts';
import { isNewCase, type OpenCase } from './openCase.ts';
import { canRemoveItems } from './requestedItems.ts';
import { type CaseField, type CaseState, lockedByStatus, offeredStatuses } from './statusRules.ts';

/** The field that each permission locks. */
const lockedByPermission: readonly (readonly [permission: number, field: CaseField])[] = [
  [USER_PERMISSION.CASE_STATUS, 'caseStatus'],
  [USER_PERMISSION.SURGERY_DATE, 'surgeryDate'],
  [USER_PERMISSION.SURGERY_TIME, 'surgeryTime'],
  [USER_PERMISSION.HOSPITAL, 'hospital'],
  [USER_PERMISSION.PHYSICIAN, 'physician'],
  [USER_PERMISSION.PROCEDURE, 'procedure'],
  [USER_PERMISSION.CASE_IDENTIFIER, 'caseIdentifier'],
  [USER_PERMISSION.GENDER, 'gender'],
  [USER_PERMISSION.AGE, 'age'],
  [USER_PERMISSION.MANUF_CASE_ID_NAME, 'manufacturerCaseId'],
  [USER_PERMISSION.HOSPITAL_PO, 'po'],
  [USER_PERMISSION.NOTES, 'notes'],
  [USER_PERMISSION.PRICE, 'price'],
  [USER_PERMISSION.COVERAGE_REP, 'coverageRep'],
];

/** In a new case, permissions lock only these fields. */
const lockedInNewCases: readonly CaseField[] = ['caseIdentifier', 'coverageRep'];

const aboutThePatient: readonly CaseField[] = ['caseIdentifier', 'gender', 'age'];
const aboutTheRevision: readonly CaseField[] = ['revisionSurgery', 'manufRevised', 'manufacturerCaseId'];

/** The fields that are locked after the user has chosen another status, until the case is saved. */
const aboutTheSurgery: readonly CaseField[] = [
  'caseStatus',
  'surgeryDate',
  'surgeryTime',
  'coverageRep',
  'hospital',
  'physician',
  'procedure',
  'productSystems',
  'notes',
  'createPreference',
  'assignedKits',
  'freight',
  'imaging',
];

const isCancelled = ({ record }: CaseState) => record.caseStatusID === CASE_STATUS_CODE.CANCELLED;

export const isCaseLocked = (openCase: CaseState): boolean =>
  isCancelled(openCase) || isUsagePassedOn(openCase.usageStatus);

/** Once kits are assigned, only the office can change the product systems. */
export const areSystemsLocked = (openCase: CaseState): boolean =>
  isCaseLocked(openCase) || openCase.record.caseStatusID >= CASE_STATUS_CODE.KITS_ASSIGNED;

function lockedByState(openCase: CaseState): readonly CaseField[] {
  const { record, original, usageStatus } = openCase;
  // Lock the PO only in a cancelled case. In other cases, the PO may arrive when everything else is finished.
  const orders: readonly CaseField[] = isCancelled(openCase) ? ['po'] : [];
  if (isCaseLocked(openCase)) return [...aboutTheSurgery, ...aboutThePatient, ...aboutTheRevision, ...orders];
  if (record.caseStatusID !== original.caseStatusID) return aboutTheSurgery;
  return original.caseStatusID === CASE_STATUS_CODE.RECONCILED && usageStatus === USAGE_STATUS.RECORDED
    ? ['hospital', 'physician', 'procedure', 'productSystems']
    : [];
}

export function lockedFields(openCase: OpenCase): ReadonlySet<CaseField> {
  const isNew = isNewCase(openCase);
  const byPermission = lockedByPermission
    .filter(([permission]) => openCase.permissions.has(permission))
    .map(([, field]) => field)
    .filter((field) => !isNew || lockedInNewCases.includes(field));
  const locked = new Set([...lockedByState(openCase), ...byPermission]);
  if (!isNew) for (const field of [...lockedByStatus(openCase), 'salesRep'] as const) locked.add(field);
  if (openCase.record.isRevisionSurgery !== true) locked.add('manufRevised');
  return locked;
}

/**
 * Returns the fields that a case no longer accepts, because somebody else has changed its status or its usage on the
 * server. `nextStatus`: the status that the user has chosen.
 */
export const findLocked: FindLocked = ({ caseStatusID, usageStatus, hasUsage }, nextStatus) => {
  const present = { caseStatusID };
  const state = { id: upperBorderId, isConfirmed: true, usageStatus, record: present, original: present };
  const fields = [...lockedByState(state), ...lockedByStatus(state)];
  const takesStatus = offeredStatuses(state, hasUsage).some((id) => id === nextStatus);
  // If the user turns a consignment case into a loaner case, also accept the user's product systems.
  const isReopened = takesStatus && nextStatus === CASE_STATUS_CODE.NEW;
  return new Set<string>([
    ...fields.filter((field) => field !== 'caseStatus' && !(isReopened && field === 'productSystems')),
    ...(takesStatus ? [] : ['caseStatus']),
    ...(areSystemsLocked(state) && !isReopened ? ['systems'] : []),
    ...(canRemoveItems(state) ? [] : ['removedItems']),
    ...(takesLoanerBankRequest(state) ? [] : ['loanerBankRequest']),
  ]);
};
