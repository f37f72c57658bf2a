/**
 * Downloads the sales representatives, and other lists to which they refer. For example, a representative's new
 * hospital must be on the device before the cases that contain this hospital.
 */
import { failingWith } from '../../core/failures.ts';
import { message } from '../../core/messages.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import { hospitals } from '../../database/lists/hospitals.ts';
import { physicians } from '../../database/lists/physicians.ts';
import { procedures } from '../../database/lists/procedures.ts';
import { productSystems } from '../../database/lists/productSystems.ts';
import { type SalesRepRecord, salesReps } from '../../database/lists/salesReps.ts';
import { currentSession, type Session } from '../../database/session/currentSession.ts';
import { requestList } from '../download.ts';
import { referenceDownloads } from './referenceDownloads.ts';

const links = {
  hospitals: 'hospitalIds',
  physicians: 'physicianIds',
  procedures: 'prodedureIds',
  productSystems: 'productSystemIds',
} as const;

type LinkedList = keyof typeof links;

/** Downloads the representatives. Returns the lists that lack an entry to which a representative refers. */
async function findIncompleteLists({ customer, userId, sessionId }: Session): Promise<Set<LinkedList>> {
  const reps = await failingWith([1113, 'msgErrorDownloadingSalesReps'], () =>
    requestList<SalesRepRecord>('getSalesRepsV4', { customer, sessionId, numRecords: 999, requestNum: 0 }),
  );
  return failingWith([1112, 'msgErrorDownloadingSalesReps'], async () => {
    requireOpen(customer);
    // Keep representatives that are missing in the reply, because cases may still contain them.
    await salesReps.saveMultiple(userId, reps);
    const local = {
      hospitals: await hospitals.select(userId),
      physicians: await physicians.select(userId),
      procedures: await procedures.selectAllProcedures(userId),
      productSystems: await productSystems.select(userId),
    };
    const lacks = (list: LinkedList) => {
      const ids = new Set(local[list].map(({ id }) => id));
      return reps.some((rep) => rep[links[list]]?.some((id) => !ids.has(Number(id))));
    };
    return new Set((Object.keys(links) as LinkedList[]).filter(lacks));
  });
}

/**
 * Downloads the representatives. Then downloads each list that lacks an entry, for example the hospital of a
 * representative. The addresses and warehouses are always downloaded, because this check is not possible for them. If a
 * download fails, the function continues with the next list, and rejects at the end.
 */
export async function getSalesRepList(showStatus: (text: string) => void = () => undefined): Promise<void> {
  const session = currentSession.select();
  const errors: unknown[] = [];
  const note = (error: unknown) => void errors.push(error);
  const download = async (...names: (keyof typeof referenceDownloads)[]) => {
    for (const name of names) {
      await referenceDownloads[name](session.customer, session.userId, session.sessionId);
    }
  };

  const incomplete = await findIncompleteLists(session).catch((error: unknown) => {
    note(error);
    return new Set<LinkedList>();
  });
  await Promise.all([download('addresses').catch(note), download('warehouses').catch(note)]);
  if (incomplete.has('hospitals')) {
    showStatus(message('msg.loading.hospital'));
    await download('hospitals').catch(note);
  }
  if (incomplete.has('physicians')) {
    showStatus(message('msg.loading.physician'));
    await download('physicians').catch(note);
  }
  const lacksSystems = incomplete.has('productSystems');
  if (lacksSystems || incomplete.has('procedures')) {
    showStatus(message('msg.loading.productsystems'));
    // Download these lists together, because users choose a product system by the categories of a procedure.
    const systems = lacksSystems ? (['productSystems'] as const) : [];
    await download('getProceduresSalesRep', 'prodSystemCats', ...systems).catch(note);
  }
  if (errors.length > 0) throw errors[0];
}
