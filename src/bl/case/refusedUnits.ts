/** Used units that only this device has, in a case whose usage the server does not take any more. */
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

/** By session and case: a sync that finds them again does not ask a second time. */
const asked = new Set<string>();

/** The case is free once its user has confirmed that he has read them, and no sooner: every later sync asks again. */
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
    // Whoever has changed the case since is asked again.
    if (position !== 0 || !(await giveUpRefused(session, caseId))) return;
    const openCase = currentCase.get();
    if (openCase?.id !== caseId) {
      await downloadCase(caseId);
      return;
    }
    markCaseAsSaved(openCase);
    await renewOpenCase(openCase);
  });
}
