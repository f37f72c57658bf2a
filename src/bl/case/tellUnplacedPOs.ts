import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { unplacedPOs } from '../../database/case/unplacedPOs.ts';
import { currentSession, type Session } from '../../database/session/currentSession.ts';
import { onScreen } from '../onScreen.ts';

/** After a case was sent. A number is gone once its user has read that it must be entered again, and no sooner. */
export async function tellUnplacedPOs({ userId, sessionId }: Session): Promise<void> {
  const numbers = await unplacedPOs.selectAll(userId);
  if (numbers.length === 0) return;
  currentSession.require(sessionId);
  const lines = numbers.map(
    ({ caseId, po }) => `${label('lbl_case_number')}${caseId}: ${message('msgPOWithoutPlace', po)}`,
  );
  await onScreen.question.raise({ text: lines.join('\n'), buttons: [label('lbl_OK')] }, () =>
    unplacedPOs.remove(userId, numbers),
  );
}
