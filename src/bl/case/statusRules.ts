/** What the status of a case allows: which statuses come next, and which fields can no longer be changed. */
import { CASE_STATUS_CODE as status } from '../../core/enums.ts';
import { type CaseRecord, isNewCase, type OpenCase } from './openCase.ts';

/** What a user can enter about a case, field by field. */
export type CaseField =
  | 'caseStatus'
  | 'surgeryDate'
  | 'surgeryTime'
  | 'salesRep'
  | 'coverageRep'
  | 'hospital'
  | 'physician'
  | 'procedure'
  | 'productSystems'
  | 'caseIdentifier'
  | 'gender'
  | 'age'
  | 'revisionSurgery'
  | 'manufRevised'
  | 'manufacturerCaseId'
  | 'po'
  | 'notes'
  | 'createPreference'
  | 'assignedKits'
  | 'pricing'
  | 'freight'
  | 'price'
  | 'imaging';

interface StatusRule {
  /** The statuses to choose from, the present one among them. All others are given by the server. */
  readonly offers: readonly number[];
  readonly locks: readonly CaseField[];
}

const surgeryTime = ['surgeryDate', 'surgeryTime'] as const;
const people = ['hospital', 'physician', 'procedure'] as const;
const { NEW, KITS_ASSIGNED, ASSEMBLED, SHIPPED, RETURNED, CHECKED_IN, RECONCILED, CLOSED, CANCELLED } =
  status;

const rules = new Map<number, StatusRule>([
  [NEW, { offers: [NEW, RECONCILED, CANCELLED], locks: [] }],
  [KITS_ASSIGNED, { offers: [KITS_ASSIGNED, CANCELLED], locks: [...surgeryTime, 'procedure'] }],
  [ASSEMBLED, { offers: [ASSEMBLED, CANCELLED], locks: [...surgeryTime, 'procedure'] }],
  [SHIPPED, { offers: [SHIPPED, CANCELLED], locks: [...surgeryTime, ...people] }],
  [RETURNED, { offers: [RETURNED, CANCELLED], locks: [...surgeryTime, ...people] }],
  [CHECKED_IN, { offers: [CHECKED_IN, CANCELLED], locks: [...surgeryTime, ...people] }],
  [RECONCILED, { offers: [NEW, RECONCILED, CANCELLED], locks: ['createPreference'] }],
  [
    CLOSED,
    {
      offers: [CLOSED],
      locks: [...surgeryTime, ...people, 'coverageRep', 'createPreference', 'pricing', 'imaging'],
    },
  ],
  // Nearly everything else of a cancelled case is locked, too, from the moment on in which it is cancelled.
  [CANCELLED, { offers: [CANCELLED], locks: ['pricing'] }],
]);

/** What of a case decides what it allows. */
export interface CaseState extends Pick<OpenCase, 'id' | 'isConfirmed' | 'usageStatus'> {
  readonly record: Pick<CaseRecord, 'caseStatusID'>;
  readonly original: Pick<CaseRecord, 'caseStatusID'>;
}

/** The status that rules is the stored one: one chosen since counts from the next save on. */
const ruleOf = ({ original }: CaseState) => rules.get(original.caseStatusID);

export const lockedByStatus = (openCase: CaseState): readonly CaseField[] => ruleOf(openCase)?.locks ?? [];

/** A new case keeps the status with which it was begun, and what was used in a surgery forbids to cancel it. */
export function offeredStatuses(openCase: CaseState, hasUsage: boolean): readonly number[] {
  if (isNewCase(openCase)) return [openCase.record.caseStatusID];
  return (ruleOf(openCase)?.offers ?? []).filter((id) => id !== CANCELLED || !hasUsage);
}

/** A loaner case has kits sent for it; a consignment case takes what the hospital has in stock. */
export function isLoanerCase({ original, assignedProdSystems }: OpenCase): boolean {
  return assignedProdSystems !== '' || (original.caseStatusID >= NEW && original.caseStatusID <= CHECKED_IN);
}

export function takesUsage(openCase: OpenCase): boolean {
  const { caseStatusID } = openCase.original;
  if (isNewCase(openCase)) return false;
  if (isLoanerCase(openCase)) return caseStatusID !== RECONCILED && caseStatusID !== CANCELLED;
  return caseStatusID === RECONCILED || caseStatusID === CLOSED;
}
