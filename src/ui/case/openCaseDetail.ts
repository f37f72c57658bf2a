/** Where a tap on a case leads, in the case list and in the calendar. */
import type { Id } from '../../core/id.ts';

interface TappedCase {
  readonly caseId: Id;
  /** With the full name, or an empty one when it is not known. */
  readonly physician: { readonly id: Id; readonly name: string };
  /** The device may not have a case of the calendar yet, or not as it is now. */
  readonly from: 'list' | 'calendar';
}

/** The place to open the case's page. */
export function openCaseDetail(_tapped: TappedCase): void {}
