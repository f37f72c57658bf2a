/**
 * What a user has typed, drawn or chosen on a page that has a button of its own to save it. It cannot always come back, so
 * its name is on the device as long as it stands there, and is told at the next sign-in if the visit ends before.
 */
import { log } from '../../core/log.ts';
import { unfinishedPages } from '../../database/case/unfinishedPages.ts';
import { executeTransaction } from '../../database/commands.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { currentCase } from './openCase.ts';

/** Names what is to be entered again, or scans that their user may have entered another way since. */
export type Unfinished = string | { readonly scans: string };

/** Nothing while nobody is at work. */
let noted: string | undefined;

export const unfinishedWork = {
  /** Once its user has been told of what was there before. */
  begin(): void {
    noted = '';
  },

  /** Whenever a page is drawn: all that is unsaved on those that are open. */
  note(left: readonly Unfinished[]): void {
    const names = left.filter((one) => typeof one === 'string').join('\n');
    const scans = left.flatMap((one) => (typeof one === 'string' ? [] : one.scans)).join('\n');
    const text = `${names}\n${scans}`.trim();
    if (noted === undefined || text === noted) return;
    noted = text;
    const { customer, userId } = currentSession.select();
    const caseId = currentCase.get()?.id ?? null;
    executeTransaction('customer', () => {
      requireOpen(customer);
      return text
        ? unfinishedPages.steps.save(userId, { caseId, names, scans })
        : unfinishedPages.steps.remove(userId);
    }).catch(log);
  },

  /** Its user is signed out, and the pages forget what stood on them. */
  end(): void {
    noted = undefined;
  },
};
