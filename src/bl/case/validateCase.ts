/** The checks that a case passes before it is saved. The first that fails is what the user hears of. */
import { CASE_STATUS_CODE } from '../../core/enums.ts';
import { isSameId } from '../../core/id.ts';
import { label } from '../../core/labels.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { within } from '../../core/timeLimit.ts';
import { salesReps } from '../../database/lists/salesReps.ts';
import { currentSession, type Session } from '../../database/session/currentSession.ts';
import { upperBorderId } from '../../database/unsentCases.ts';
import { usage } from '../../database/usage/usage.ts';
import { requestData } from '../../synchronization/download.ts';
import { EndedSession } from '../../synchronization/endedSession.ts';
import { invalidCatalogError, validateUsageCatalogNumber } from '../../synchronization/usage/catalogCheck.ts';
import { isOnline } from '../connectivity.ts';
import { validatePreferenceName } from './newPreferenceCard.ts';
import type { OpenCase } from './openCase.ts';
import { missingForUsage, requireFields, usageAnswerError } from './requiredFields.ts';
import { validateUsageRFIDs } from './rfidCheck.ts';
import { notSent } from './sendCase.ts';

async function requireManufacturerCaseId(openCase: OpenCase): Promise<void> {
  if (!missingForUsage(openCase).includes('manufacturerCaseId')) return;
  if (await usage.count(openCase.userId, openCase.id)) throw usageAnswerError(openCase, 'manufacturerCaseId');
}

/** Only a hospital that was chosen just now can have been given up. */
async function requireActiveHospital({ customer, sessionId }: Session, openCase: OpenCase): Promise<void> {
  const { id, record, original } = openCase;
  const hospitalId = record.hospital.id;
  if (!hospitalId || (id !== 0 && isSameId(hospitalId, original.hospital.id))) return;
  const { hospitalAvailable } = await requestData<{ hospitalAvailable?: unknown }>(
    'checkCaseEntityAvailability',
    { customer, sessionId, hospitalId },
  );
  if (hospitalAvailable === false || hospitalAvailable === 0) {
    throw new NumberedError(1051, message('msgHospitalInactive'));
  }
}

async function requireKnownItems(session: Session, openCase: OpenCase): Promise<void> {
  if (!(await validateUsageRFIDs(session, openCase))) {
    const caseName = `${label('lbl_case_number')}${openCase.id}`;
    throw new NumberedError(2201, `${caseName}\n${message('msg_ignore_invalid_rfid')}`);
  }
  const rejected = await validateUsageCatalogNumber(session, openCase.id);
  if (rejected.length > 0) throw invalidCatalogError(openCase.id, rejected);
}

/** Somebody who is no sales representative cannot have a case of his own. */
async function requireSalesRep({ userId, record, updateUsages, wasUnsaved }: OpenCase): Promise<void> {
  const isOnlyUsage =
    (updateUsages || wasUnsaved) &&
    record.caseStatusID === CASE_STATUS_CODE.SHIPPED &&
    Number(record.survey) === 0;
  if (isOnlyUsage || !isSameId(record.salesRep.id, userId)) return;
  const reps = await salesReps.selectAllSalesReps(userId);
  // A list that has not come refuses nobody.
  if (reps.length > 0 && !reps.some(({ salesRepID }) => isSameId(salesRepID, userId))) {
    throw new NumberedError(1031, message('msgSelectSalesRep'));
  }
}

/** Milliseconds for the server's part of the checks. Nothing is stored before it is over. */
const timeLimit = 30_000;

async function askServer(openCase: OpenCase): Promise<void> {
  const session = currentSession.select();
  await requireActiveHospital(session, openCase);
  await requireKnownItems(session, openCase);
}

/**
 * A log-in page in the server's place, a broken connection or silence refuse nothing, and no more does a session that the
 * server has ended: gives what the user is to read then.
 */
async function findObstacle(openCase: OpenCase): Promise<NumberedError | undefined> {
  if (!isOnline()) return notSent(undefined);
  try {
    await within(timeLimit, askServer(openCase));
    return undefined;
  } catch (error) {
    if (error instanceof EndedSession) return error;
    if (error instanceof NumberedError) throw error;
    log('The server has not checked the case.', error);
    return notSent(error);
  }
}

/**
 * Rejects with the `NumberedError` that stops the save. Gives the obstacle when the server had no part in the checks: then
 * the case is only stored, and the server's part waits for the Case Sync.
 */
export async function validateCase(openCase: OpenCase): Promise<NumberedError | undefined> {
  await requireManufacturerCaseId(openCase);
  const obstacle = await findObstacle(openCase);
  // Nothing that is entered for a case that the server has is held up by what the server lacks.
  if (obstacle && openCase.id >= upperBorderId) return obstacle;
  requireFields(openCase);
  await validatePreferenceName(openCase);
  await requireSalesRep(openCase);
  return obstacle;
}
