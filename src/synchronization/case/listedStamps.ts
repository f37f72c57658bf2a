/**
 * Remembers the time stamps from the server's latest lists of cases. A downloaded case is stored with its listed time
 * stamp, because the reply itself contains no time stamp. If a later list has another time stamp, the case has changed.
 * The device's own clock is not used, because it may be wrong.
 */
import type { Id } from '../../core/id.ts';

const stamps = new Map<string, string>();

const key = (customer: string, caseId: Id) => `${customer}/${caseId}`;

export const listedStamps = {
  get: (customer: string, caseId: Id): string | undefined => stamps.get(key(customer, caseId)),

  note(customer: string, caseId: Id, stamp: string | null | undefined): void {
    if (stamp) stamps.set(key(customer, caseId), stamp);
  },

  /** Deletes the time stamps of cases that the server may have deleted. */
  forget(customer: string, caseIds: readonly Id[]): void {
    for (const id of caseIds) stamps.delete(key(customer, id));
  },
};
