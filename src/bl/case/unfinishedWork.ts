/**
 * Describes what the user has entered on pages with a save button of their own. If the user is signed out before
 * saving, most of these entries are lost. The descriptions are stored, and shown after the next sign-in.
 */
import { log } from '../../core/log.ts';
import { unfinishedPages } from '../../database/case/unfinishedPages.ts';
import { executeTransaction } from '../../database/commands.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { currentCase } from './openCase.ts';

/**
 * `scans` describes scanned items that were not added to a list. The user may have added these items in another way
 * since then.
 */
export type Unfinished = string | { readonly scans: string };

/** The descriptions that were stored last, as one text. Undefined if no user is signed in. */
let noted: string | undefined;

export const unfinishedWork = {
  /** Called after a sign-in, when the stored text has been moved to the user's notices. */
  begin(): void {
    noted = '';
  },

  /** Called whenever a page is drawn. `left`: everything that is unsaved on the open pages. */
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

  /**
   * Called at sign-out. From then on, `note` does nothing. Otherwise the cleared pages would delete the stored text.
   */
  end(): void {
    noted = undefined;
  },
};
