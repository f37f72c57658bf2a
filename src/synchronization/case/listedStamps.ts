/**
 * The time stamps of the server's last lists of cases. A whole case comes without one, so the device keeps with it the
 * one that was listed before: another one in a later list means that the case has changed since. Only stamps of the
 * server's are compared, since no device has the right time.
 */
import type { Id } from '../../core/id.ts';

const stamps = new Map<string, string>();

const key = (customer: string, caseId: Id) => `${customer}/${caseId}`;

export const listedStamps = {
  get: (customer: string, caseId: Id): string | undefined => stamps.get(key(customer, caseId)),

  note(customer: string, caseId: Id, stamp: string | null | undefined): void {
    if (stamp) stamps.set(key(customer, caseId), stamp);
  },

  /** Until the next list that names them: these may have been deleted. */
  forget(customer: string, caseIds: readonly Id[]): void {
    for (const id of caseIds) stamps.delete(key(customer, id));
  },
};
