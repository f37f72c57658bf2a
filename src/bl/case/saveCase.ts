/** What the Save button does once the case has passed its checks. */
import { failureError } from '../../core/failures.ts';
import type { NumberedError } from '../../core/NumberedError.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import type { AcceptedCase } from '../../database/case/caseSending.ts';
import { loanerBankRequest } from '../../database/case/loanerBankRequest.ts';
import { currentSession, type Session } from '../../database/session/currentSession.ts';
import { syncNewPhysician, syncSalesReps } from '../../synchronization/lists/peopleRefresh.ts';
import { isOnline } from '../connectivity.ts';
import { casesOnTheirWay, type SendOutcome } from './casesOnTheirWay.ts';
import { correctRecord, isNewCase, markCaseAsNotSaved, markCaseAsSaved, type OpenCase } from './openCase.ts';
import { isAboutCase, notSent, sendCase } from './sendCase.ts';
import { storeCase } from './storeCase.ts';
import { copyUsage } from './usageCopy.ts';

/**
 * `sent`: the server has everything, and the open case has the server's id.
 * `refused`: the server keeps its own values, and the device shows them again after the next download.
 * `offLine`: stored, and to be sent by a Case Sync.
 * `notSent`: the same, after something went wrong on the way.
 */
export type SaveResult = SendOutcome['result'] | 'offLine';

interface SaveOutcome {
  readonly result: SaveResult;
  /** What the user is to read, in the place of any word of success. */
  readonly notice: NumberedError | undefined;
  /** The lists of people that a save brings up to date. What goes wrong with them is told after the case's own outcome. */
  readonly refresh?: Promise<unknown>;
}

/** The device asks for the lists as soon as the server has the case. */
async function refreshPeople(session: Session, { physician }: AcceptedCase): Promise<void> {
  await Promise.all([
    ...(physician ? [syncNewPhysician(session, physician.formerId ?? '')] : []),
    syncSalesReps(session),
  ]);
}

/** In words that say that nothing is lost. Those about usage say so already. */
function saveNotice({ result, notice }: SendOutcome): NumberedError | undefined {
  return result === 'notSent' && notice && isAboutCase(notice) ? notSent(notice) : notice;
}

/** What the loaner bank has been asked can only be looked at, also by a user who stays in the case. */
async function lockLoanerBankRequest(openCase: OpenCase): Promise<void> {
  const request = await loanerBankRequest.select(openCase.userId, openCase.id);
  if (request.id) correctRecord(openCase, (record) => ({ ...record, loanerBankRequest: request }));
}

/** The upload may have brought other usage, also where it has failed in the end. */
async function updateMarks(openCase: OpenCase): Promise<void> {
  await copyUsage(openCase);
  openCase.wasUnsaved = await caseHeaders.selectNoSaveUsage(openCase.userId, openCase.id);
  if (!openCase.wasUnsaved) markCaseAsSaved(openCase);
}

/**
 * Stores the case and, on line, sends it. Rejects with a `NumberedError` when it could not even be stored. For the check
 * whether its kits are free a new case is sent without being posted: it stays new and unsaved to its user. With an
 * obstacle, which its user then reads, the case is only stored.
 */
export async function saveCase(
  openCase: OpenCase,
  purpose: 'post' | 'check' = 'post',
  obstacle?: NumberedError,
): Promise<SaveOutcome> {
  const session = currentSession.select();
  // A check of its kits that has taken too long.
  await casesOnTheirWay.breakOff(openCase.id);
  const { isConfirmed } = openCase;
  const isForCheck = purpose === 'check' && isNewCase(openCase);
  openCase.isConfirmed = !isForCheck;
  await storeCase(openCase).catch((error: unknown) => {
    // Nothing may be recorded for a case that no list shows yet.
    openCase.isConfirmed = isConfirmed;
    throw error;
  });
  if (!isOnline())
    return { result: 'offLine', notice: failureError([1002, 'msgCaseInOfflineMode'], undefined) };
  if (obstacle) return { result: 'notSent', notice: obstacle };

  let refresh = Promise.resolve();
  const outcome = await sendCase(session, openCase.id, {
    isForCheck,
    openCase,
    onAccepted(accepted) {
      refresh = refreshPeople(session, accepted);
      return refresh;
    },
  });
  await lockLoanerBankRequest(openCase);
  await updateMarks(openCase);
  if (isForCheck) markCaseAsNotSaved(openCase);
  return { result: outcome.result, notice: saveNotice(outcome), refresh };
}
