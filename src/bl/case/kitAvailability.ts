/** Asks the server whether the kits for a case will be available for the surgery, and if not, when they will be. */
import dayjs from 'dayjs';
import { packDate } from '../../core/dates.ts';
import { CASE_STATUS_CODE } from '../../core/enums.ts';
import type { Id } from '../../core/id.ts';
import { productSystems } from '../../database/lists/productSystems.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { requestData, requestList } from '../../synchronization/download.ts';
import type { SurgeryTime } from './arrival.ts';
import type { OpenCase } from './openCase.ts';
import { isLoanerCase } from './statusRules.ts';

/** After the office has assigned the kits, there is nothing to check. */
export function canCheckKits(openCase: OpenCase): boolean {
  const { record, settings, isMobileAvailabilityCheckAllowed } = openCase;
  const { surgeryDate, surgeryTime, productSystems, caseStatusID } = record;
  const { availabilityCheckEnabled } = settings;
  return (
    (availabilityCheckEnabled === null || Number(availabilityCheckEnabled) !== 0) &&
    isMobileAvailabilityCheckAllowed &&
    isLoanerCase(openCase) &&
    productSystems.length > 0 &&
    caseStatusID === CASE_STATUS_CODE.NEW &&
    surgeryDate !== '' &&
    surgeryTime !== '' &&
    !dayjs(`${surgeryDate}T${surgeryTime}`).isBefore(dayjs())
  );
}

export interface Shortage {
  readonly name: string;
  readonly requested: number;
  readonly available: number;
}

/** The server's answer for one kit that the case needs. */
interface RequestedKit {
  readonly productSystemId: Id;
  readonly promised: number;
}

/** Returns the name of the product system, or its id if the system is not on the device. */
async function nameOf(productSystemId: string, { userId, branch }: OpenCase): Promise<string> {
  const [found] = await productSystems.selectByProductsByBranchId(userId, productSystemId, branch.id);
  return found?.name ?? productSystemId;
}

/**
 * Returns the product systems with too few available kits. Send the case first, because the server checks the version
 * of the case that it has received.
 */
export async function checkKitsATPService(openCase: OpenCase): Promise<Shortage[]> {
  const { customer, sessionId } = currentSession.select();
  const kits = await requestList<RequestedKit>('checkKitsATPService', {
    customer,
    sessionId,
    caseId: openCase.id,
  });
  const counts = new Map<string, { requested: number; available: number }>();
  for (const { productSystemId, promised } of kits) {
    const count = counts.get(String(productSystemId)) ?? { requested: 0, available: 0 };
    counts.set(String(productSystemId), {
      requested: count.requested + 1,
      available: count.available + Number(promised),
    });
  }
  const short = [...counts].filter(([, { requested, available }]) => requested > available).reverse();
  return Promise.all(short.map(async ([id, count]) => ({ name: await nameOf(id, openCase), ...count })));
}

/** Returns the next time at which all kits are available, or undefined if there is none in the coming months. */
export async function getAdjustedSurgeryDateTime(
  { id }: OpenCase,
  { surgeryDate, surgeryTime }: SurgeryTime,
): Promise<SurgeryTime | undefined> {
  const { customer, sessionId } = currentSession.select();
  const answer = await requestData<unknown>('getAdjustedSurgeryDateTime', {
    customer,
    sessionId,
    caseId: id,
    surgeryDate: packDate(`${surgeryDate}T${surgeryTime}`),
  });
  if (String(answer) === 'false') return undefined;
  const proposed = dayjs(String(answer));
  if (!proposed.isValid()) throw new Error(`The server proposes "${answer}", which is no time.`);
  return { surgeryDate: proposed.format('YYYY-MM-DD'), surgeryTime: proposed.format('HH:mm') };
}
