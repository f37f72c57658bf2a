/** Stores a case and sends it to the server, after the case has passed its checks. */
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
 * - `sent`: The server has accepted everything, and the open case has the server's id.
 * - `refused`: The server keeps its own values. The next download stores them on the device.
 * - `offLine`: The case is only stored. The next Case Sync sends it.
 * - `notSent`: An error has prevented the send. The next Case Sync repeats it.
 */
export type SaveResult = SendOutcome['result'] | 'offLine';

interface SaveOutcome {
  readonly result: SaveResult;
  /** A message for the user, which is shown instead of a success message. */
  readonly notice: NumberedError | undefined;
  /**
   * The download of the lists of people. It may still be running when the save has ended. Its errors are shown after
   * the result of the save.
   */
  readonly refresh?: Promise<unknown>;
}

/** Downloads the lists of people, which may have changed when the server accepted the case. */
async function refreshPeople(session: Session, { physician }: AcceptedCase): Promise<void> {
  await Promise.all([
    ...(physician ? [syncNewPhysician(session, physician.formerId ?? '')] : []),
    syncSalesReps(session),
  ]);
}

/**
 * Replaces an error about the case itself with a message which says that nothing is lost. Errors about usage already
 * say so.
 */
function saveNotice({ result, notice }: SendOutcome): NumberedError | undefined {
  return result === 'notSent' && notice && isAboutCase(notice) ? notSent(notice) : notice;
}

/** Locks the request in the open case, if the loaner bank has received the request. */
async function lockLoanerBankRequest(openCase: OpenCase): Promise<void> {
  const request = await loanerBankRequest.select(openCase.userId, openCase.id);
  if (request.id) correctRecord(openCase, (record) => ({ ...record, loanerBankRequest: request }));
}

/** Copies the usage again, because even a failed upload may have changed the usage. */
async function updateMarks(openCase: OpenCase): Promise<void> {
  await copyUsage(openCase);
  openCase.wasUnsaved = await caseHeaders.selectNoSaveUsage(openCase.userId, openCase.id);
  if (!openCase.wasUnsaved) markCaseAsSaved(openCase);
}

/**
 * Stores the case and, if the app is on line, sends it. Rejects with a `NumberedError` if the case cannot be stored.
 *
 * `purpose`: `check` sends a new case only for a kit check. The case is not posted, and stays new and unsaved for the
 * user. `obstacle`: the message for the user if the case cannot be sent now. The case is then stored, but not sent.
 */
export async function saveCase(
  openCase: OpenCase,
  purpose: 'post' | 'check' = 'post',
  obstacle?: NumberedError,
): Promise<SaveOutcome> {
  const session = currentSession.select();
  // Cancel an earlier kit check of this case, which may still be running.
  await casesOnTheirWay.breakOff(openCase.id);
  const { isConfirmed } = openCase;
  const isForCheck = purpose === 'check' && isNewCase(openCase);
  openCase.isConfirmed = !isForCheck;
  await storeCase(openCase).catch((error: unknown) => {
    // The case was not posted, so the user must not record usage for it yet.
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
