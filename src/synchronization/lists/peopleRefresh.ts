/**
 * Downloads the sales representatives and physicians again after an upload, because the server may have added people,
 * for example a physician from the public registry.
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

/**
 * Downloads the physicians after the server has added a physician from the public registry. In the cases, replaces the
 * registry number with the physician's new id.
 */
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
