/**
 * Keeps the lists of a case's choices in step with the sales representatives: whatever a representative is newly
 * linked to, a hospital for instance, must be on the device before the cases that name it.
 */
import { failingWith } from '../../core/failures.ts';
import { message } from '../../core/messages.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import { hospitals } from '../../database/lists/hospitals.ts';
import { physicians } from '../../database/lists/physicians.ts';
import { procedures } from '../../database/lists/procedures.ts';
import { productSystems } from '../../database/lists/productSystems.ts';
import { type SalesRepRecord, salesReps } from '../../database/lists/salesReps.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { requestList } from '../download.ts';
import { referenceDownloads } from './referenceDownloads.ts';

type LinkedList = 'hospitalIds' | 'physicianIds' | 'prodedureIds' | 'productSystemIds';

/**
 * Downloads the representatives, and after them every list that lacks something they are linked to. Addresses and
 * warehouses, which no link names, are downloaded each time. `showStatus` is told which list is on its way.
 */
export async function getSalesRepList(showStatus: (text: string) => void = () => undefined): Promise<void> {
  const { customer, userId, sessionId } = currentSession.select();
  const reps = await failingWith([1113, 'msgErrorDownloadingSalesReps'], () =>
    requestList<SalesRepRecord>('getSalesRepsV4', [customer, sessionId, 999, 0]),
  );
  const local = await failingWith([1112, 'msgErrorDownloadingSalesReps'], async () => {
    requireOpen(customer);
    // Those that the reply lacks stay: cases on the device may still carry them.
    await salesReps.saveMultiple(userId, reps);
    return Promise.all([
      hospitals.select(userId),
      physicians.select(userId),
      procedures.selectAllProcedures(userId),
      productSystems.select(userId),
    ]);
  });

  const lacks = (rows: readonly { readonly id: number }[], list: LinkedList) => {
    const ids = new Set(rows.map(({ id }) => id));
    return reps.some((rep) => rep[list]?.some((id) => !ids.has(Number(id))));
  };
  const download = (name: keyof typeof referenceDownloads) =>
    referenceDownloads[name](customer, userId, sessionId);

  const [localHospitals, localPhysicians, localProcedures, localSystems] = local;
  await Promise.all([download('addresses'), download('warehouses')]);
  if (lacks(localHospitals, 'hospitalIds')) {
    showStatus(message('msg.loading.hospital'));
    await download('hospitals');
  }
  if (lacks(localPhysicians, 'physicianIds')) {
    showStatus(message('msg.loading.physician'));
    await download('physicians');
  }
  const lacksSystems = lacks(localSystems, 'productSystemIds');
  if (lacksSystems || lacks(localProcedures, 'prodedureIds')) {
    showStatus(message('msg.loading.productsystems'));
    // A product system is offered through the categories of a procedure, so all three go together.
    await download('getProceduresSalesRep');
    await download('prodSystemCats');
    if (lacksSystems) await download('productSystems');
  }
}
