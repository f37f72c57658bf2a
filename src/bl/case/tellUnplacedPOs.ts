import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { type UnplacedPO, unplacedPOs } from '../../database/case/unplacedPOs.ts';
import { currentSession, type Session } from '../../database/session/currentSession.ts';
import { settings } from '../../database/settings/settings.ts';
import { onScreen } from '../onScreen.ts';
import { nameCase } from './nameCase.ts';

/** After a case was sent. A number is gone once its user has read that it must be entered again, and no sooner. */
export async function tellUnplacedPOs({ userId, sessionId }: Session): Promise<void> {
  const numbers = await unplacedPOs.selectAll(userId);
  if (numbers.length === 0) return;
  currentSession.require(sessionId);
  const tell = async ({ po, companyId }: UnplacedPO) => {
    if (companyId === null) return message('msgPOWithoutPlace', po);
    const [company] = await settings.selectCompanyNameById(userId, companyId);
    return message('msgPOWithoutUsage', po, company?.companyName ?? '');
  };
  const lines = await Promise.all(numbers.map(async (one) => `${nameCase(one.caseId)}: ${await tell(one)}`));
  await onScreen.question.raise({ text: lines.join('\n'), buttons: [label('lbl_OK')] }, () =>
    unplacedPOs.remove(userId, numbers),
  );
}
