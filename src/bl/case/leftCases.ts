/** What users were working on when they were signed out. It is in memory only. */
import { type Id, isSameId } from '../../core/id.ts';
import type { OpenCase } from './openCase.ts';

interface LeftCase {
  readonly customer: string;
  readonly userId: Id;
  /** By which its user is told of the case when somebody else has signed in first. */
  readonly caseId: number | undefined;
  /** Names what stood on pages with a button of their own to save it. It cannot come back. */
  readonly unsaved: readonly string[];
  /** As he has left it; nothing from then on. */
  readonly openCase: OpenCase | undefined;
}

let cases: readonly LeftCase[] = [];

const isOf =
  (customer: string, userId: Id) =>
  (left: LeftCase): boolean =>
    left.customer === customer && isSameId(left.userId, userId);

export const leftCases = {
  openCases: (): readonly OpenCase[] => cases.flatMap(({ openCase }) => openCase ?? []),

  add(left: LeftCase): void {
    leftCases.remove(left.customer, left.userId);
    cases = [...cases, left];
  },

  find: (customer: string, userId: Id): LeftCase | undefined => cases.find(isOf(customer, userId)),

  remove(customer: string, userId: Id): void {
    const isOwn = isOf(customer, userId);
    cases = cases.filter((left) => !isOwn(left));
  },

  /** Somebody has signed in: what the others had entered is nothing for him. */
  dropOthers(customer: string, userId: Id): void {
    const isOwn = isOf(customer, userId);
    cases = cases.map((left) => (isOwn(left) ? left : { ...left, openCase: undefined }));
  },
};
