/**
 * Stores which case is open. No sync sends or replaces the open case, and no deletion removes it. Otherwise the user's
 * next entry in the case could not be stored. Deletions must check this inside their transaction, because the user may
 * open a case while the deletion waits.
 */
interface Case {
  /** The id of the open case. The id changes when the server accepts a new case. */
  readonly id: number;
}

let inUse: Case | undefined;

export const caseInUse = {
  get: (): Case | undefined => inUse,
  /** Returns 0 if no case is open. */
  id: (): number => inUse?.id ?? 0,
  set(openCase: Case | undefined): void {
    inUse = openCase;
  },
};
