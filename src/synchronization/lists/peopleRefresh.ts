/**
 * After an upload the server may know more people than this device: a physician whom the user found in the public
 * registry, or whoever a representative is newly linked to. Until the new lists are stored, the old ones stay.
 */
import { failureError } from '../../core/failures.ts';
import type { Id } from '../../core/id.ts';
import { caseDetailFull } from '../../database/case/caseDetailFull.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import { executeTransaction } from '../../database/commands.ts';
import { physicians } from '../../database/lists/physicians.ts';
import type { Session } from '../../database/session/currentSession.ts';
import { referenceDownloads } from './referenceDownloads.ts';

export async function syncSalesReps({ customer, userId, sessionId }: Session): Promise<void> {
  try {
    await referenceDownloads.salesReps(customer, userId, sessionId);
  } catch (error) {
    throw failureError([2054, 'msgErrorDownloadingSalesReps'], error);
  }
}

/** The cases that name the physician by the registry's number get the id that he has by now. */
export async function syncNewPhysician(session: Session, nationalProviderId: Id): Promise<void> {
  const { customer, userId, sessionId } = session;
  try {
    await referenceDownloads.physicians(customer, userId, sessionId);
    const id = await physicians.selectNewPId(userId, nationalProviderId);
    if (!id) return;
    await executeTransaction('customer', [
      ...caseHeaders.steps.updatePhysicianId(userId, id, nationalProviderId),
      ...caseDetailFull.steps.updatePhysicianId(userId, id, nationalProviderId),
    ]);
  } catch (error) {
    throw failureError([2054, 'msgErrorSyncPhysician'], error);
  }
}
