/** Checks a case before it is saved. The user only sees the message of the first check that fails. */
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

/** Only checks a hospital that the user has just chosen. */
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

/** Throws if the user is entered as the sales representative of the case, but is not a sales representative. */
async function requireSalesRep({ userId, record, updateUsages, wasUnsaved }: OpenCase): Promise<void> {
  const isOnlyUsage =
    (updateUsages || wasUnsaved) &&
    record.caseStatusID === CASE_STATUS_CODE.SHIPPED &&
    Number(record.survey) === 0;
  if (isOnlyUsage || !isSameId(record.salesRep.id, userId)) return;
  const reps = await salesReps.selectAllSalesReps(userId);
  // If the list is empty because it was not downloaded, accept every user.
  if (reps.length > 0 && !reps.some(({ salesRepID }) => isSameId(salesRepID, userId))) {
    throw new NumberedError(1031, message('msgSelectSalesRep'));
  }
}

/** Milliseconds for the server's checks. The case is not stored before they have ended. */
const timeLimit = 30_000;

async function askServer(openCase: OpenCase): Promise<void> {
  const session = currentSession.select();
  await requireActiveHospital(session, openCase);
  await requireKnownItems(session, openCase);
}

/**
 * Lets the server check the case, and throws if a check fails. If the server cannot be reached, or has ended the
 * session, the case can still be saved, and the function returns a message for the user.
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
 * Throws a `NumberedError` if the case cannot be saved. If the server could not check the case, returns a message. The
 * case is then stored, but not sent, and the next Case Sync checks it.
 */
export async function validateCase(openCase: OpenCase): Promise<NumberedError | undefined> {
  await requireManufacturerCaseId(openCase);
  const obstacle = await findObstacle(openCase);
  // Changes to a case that the server already has are stored even if required fields are missing.
  if (obstacle && openCase.id >= upperBorderId) return obstacle;
  requireFields(openCase);
  await validatePreferenceName(openCase);
  await requireSalesRep(openCase);
  return obstacle;
}
