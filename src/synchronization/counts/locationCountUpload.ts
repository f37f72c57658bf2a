/** Sends the count of a hospital. Each line contains a catalog number, a lot and a quantity. */
import { STATUS_CODE } from '../../core/enums.ts';
import type { NumberedError } from '../../core/NumberedError.ts';
import { type CountedGroup, inventoryCount } from '../../database/counts/inventoryCount.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import type { Session } from '../../database/session/currentSession.ts';
import { requireSession } from '../endedSession.ts';
import { methods } from '../methods.ts';
import { notCommitted, sendCount } from './countUpload.ts';

/** Returns the message for the user. */
export async function uploadLocationCount(
  session: Session,
  hospitalID: number,
  onAccepted: () => unknown,
): Promise<NumberedError> {
  const { customer, userId, sessionId } = session;

  async function send(groups: readonly CountedGroup[]): Promise<number | undefined> {
    const cycleCountDetail = groups.map(({ catalog, lotCode, quantity }) =>
      [catalog, lotCode, quantity].join('||'),
    );
    const ids = groups.flatMap((group) => JSON.parse(group.ids) as number[]);
    await inventoryCount.markAsSent(ids);
    const values = { customer, sessionId, hospitalID, batchId: 0, cycleCountDetail };
    const reply = await methods.postCycleCount(values);
    if (reply.status !== STATUS_CODE.OK) {
      await requireSession(session, reply);
      return undefined;
    }
    requireOpen(customer);
    // Store the result only for the units of this request. The user may have counted more units since then.
    const isConfirmed = Number(reply.data) === groups.length;
    await inventoryCount.updateGroupCommitted(isConfirmed ? ids : []);
    onAccepted();
    return isConfirmed ? groups.length : 0;
  }

  return sendCount({
    session,
    lines: await inventoryCount.selectGroupToSync(userId, hospitalID),
    send,
    async fail() {
      await inventoryCount.markAsFailed(userId, hospitalID);
      return notCommitted(2039);
    },
  });
}
