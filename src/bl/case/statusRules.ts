/**
 * Decides which statuses the user can choose next, and which fields are locked. Both depend on the status of the case.
 */
import { CASE_STATUS_CODE as status } from '../../core/enums.ts';
import { type CaseRecord, isNewCase, type OpenCase } from './openCase.ts';

/** The fields of a case that can be locked. */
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
  /** The statuses that the user can choose, including the current one. Only the server sets other statuses. */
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
  // `lockedFields.ts` also locks most other fields of a cancelled case, even before the cancellation is saved.
  [CANCELLED, { offers: [CANCELLED], locks: ['pricing'] }],
]);

/** The values that decide which statuses can be chosen and which fields are locked. */
export interface CaseState extends Pick<OpenCase, 'id' | 'isConfirmed' | 'usageStatus'> {
  readonly record: Pick<CaseRecord, 'caseStatusID'>;
  readonly original: Pick<CaseRecord, 'caseStatusID'>;
}

/**
 * Uses the stored status. If the user has chosen another status, the rules of that status apply after the next save.
 */
const ruleOf = ({ original }: CaseState) => rules.get(original.caseStatusID);

export const lockedByStatus = (openCase: CaseState): readonly CaseField[] => ruleOf(openCase)?.locks ?? [];

/** A new case keeps its first status. A case with used units cannot be cancelled. */
export function offeredStatuses(openCase: CaseState, hasUsage: boolean): readonly number[] {
  if (isNewCase(openCase)) return [openCase.record.caseStatusID];
  return (ruleOf(openCase)?.offers ?? []).filter((id) => id !== CANCELLED || !hasUsage);
}

/** True if the company sends kits for the case. False for a consignment case, which uses the stock of the hospital. */
export function isLoanerCase({ original, assignedProdSystems }: OpenCase): boolean {
  return assignedProdSystems !== '' || (original.caseStatusID >= NEW && original.caseStatusID <= CHECKED_IN);
}

export function takesUsage(openCase: OpenCase): boolean {
  const { caseStatusID } = openCase.original;
  if (isNewCase(openCase)) return false;
  if (isLoanerCase(openCase)) return caseStatusID !== RECONCILED && caseStatusID !== CANCELLED;
  return caseStatusID === RECONCILED || caseStatusID === CLOSED;
}
