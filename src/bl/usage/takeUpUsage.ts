/** What a user has removed and changed of the used units, and not saved: he goes on with it when he opens the case again. */
import { isUsagePassedOn } from '../../core/enums.ts';
import { label } from '../../core/labels.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { unsavedSignatures } from '../../database/case/unsavedSignatures.ts';
import { executeTransaction } from '../../database/commands.ts';
import { currentSession, type Session } from '../../database/session/currentSession.ts';
import { heldUsage } from '../../database/usage/heldUsage.ts';
import { tellNotTaken } from '../../synchronization/case/settledPlan.ts';
import { nameChanges } from '../../synchronization/usage/nameUnits.ts';
import { tellOfLostSignatures } from '../case/caseSignatures.ts';
import { nameCase } from '../case/nameCase.ts';
import type { OpenCase } from '../case/openCase.ts';
import { onScreen } from '../onScreen.ts';
import { relink } from './usage.ts';

/** For a case that nobody works on, before it is sent. A unit that comes back has its kit item again. */
export async function holdUsage({ customer, userId }: Session, caseId: number): Promise<void> {
  await heldUsage.hold(customer, userId, caseId);
  await relink({ userId, id: caseId });
}

/** For a case that is about to be shown, and whose usage has been copied: going back without saving ends it. */
export async function takeUpUsage(openCase: OpenCase): Promise<void> {
  const { userId, id, usageStatus, unsavedGroups } = openCase;
  const held = (await heldUsage.selectAll(userId)).filter(({ caseId }) => caseId === id);
  const signatures = (await unsavedSignatures.select(userId, id)).filter(({ name }) => name !== null);
  if (held.length + signatures.length === 0) return;
  if (isUsagePassedOn(usageStatus)) {
    await executeTransaction('customer', [
      ...heldUsage.steps.removeByCaseId(userId, id),
      ...signatures.flatMap(({ signer }) => unsavedSignatures.steps.remove(userId, id, signer)),
    ]);
    const changes = held.map((unit) => ({
      unit,
      chosen: unit.wish === null ? undefined : JSON.parse(unit.wish),
    }));
    const texts = tellNotTaken([
      ...(await nameChanges(userId, changes)),
      ...signatures.map(({ name }) => ({ name: label('a_signature'), entered: name ?? '' })),
    ]);
    void onScreen.notice.raise(new NumberedError(undefined, `${nameCase(id)}: ${texts.join('\n')}`));
    return;
  }
  const lost = await heldUsage.takeUp(currentSession.select().customer, userId, id, held, signatures);
  tellOfLostSignatures(openCase, lost);
  if (held.length === 0 && lost.length === signatures.length) return;
  openCase.updateUsages = true;
  openCase.isUnsaved = true;
  unsavedGroups.add('usages');
}
