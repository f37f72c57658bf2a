/** Asks the user about used units that only this device has, if the server no longer accepts usage for their case. */
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { currentSession, type Session } from '../../database/session/currentSession.ts';
import type { UsageRow } from '../../database/usage/usageReads.ts';
import { giveUpRefused } from '../../synchronization/case/caseUpload.ts';
import { nameUnits } from '../../synchronization/usage/nameUnits.ts';
import { onScreen } from '../onScreen.ts';
import { downloadCase } from './downloadCase.ts';
import { nameCase } from './nameCase.ts';
import { currentCase, markCaseAsSaved } from './openCase.ts';
import { renewOpenCase } from './renewOpenCase.ts';

/** The open questions, by session and case, so that the next sync does not ask again. */
const asked = new Set<string>();

/**
 * Asks the user to report the units to the office, and then deletes them. Until the user agrees, the case stays unsent,
 * and every later sync asks again.
 */
export async function askAboutRefusedUnits(
  session: Session,
  caseId: number,
  units: readonly UsageRow[],
): Promise<void> {
  const key = `${session.sessionId}/${caseId}`;
  if (units.length === 0 || asked.has(key)) return;
  currentSession.require(session.sessionId);
  asked.add(key);
  const text = `${nameCase(caseId)}: ${message('msgUnitsNotTaken', nameUnits(units))}`;
  const question = { text, buttons: [label('lbl_OK'), label('lbl_cancel')], isDestructive: true };
  await onScreen.question.raise(question, async (position) => {
    asked.delete(key);
    // `giveUpRefused` returns false if the user has changed the case meanwhile. The next sync then asks again.
    if (position !== 0 || !(await giveUpRefused(session, caseId))) return;
    const openCase = currentCase.get();
    if (openCase?.id !== caseId) {
      // Remove the "*" from the case list at once, because the download can take long.
      void onScreen.caseListOutdated.raise();
      await downloadCase(caseId);
      void onScreen.caseListOutdated.raise();
      return;
    }
    markCaseAsSaved(openCase);
    await renewOpenCase(openCase);
  });
}
