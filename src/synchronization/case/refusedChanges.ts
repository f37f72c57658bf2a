import { readCompanyPOs, readSinglePO } from '../../core/companyPOs.ts';
import { message } from '../../core/messages.ts';
import { unsentFields } from '../../database/case/unsentFields.ts';
import type { Session } from '../../database/session/currentSession.ts';
import { removedUsage } from '../../database/usage/removedUsage.ts';
import { changedChoices } from '../../database/usage/unitChanges.ts';
import { usage } from '../../database/usage/usage.ts';
import type { StoredCase } from './uploadedCase.ts';

/** The numbers that were entered here, and that the server does not have. */
async function unsentPOs({ userId }: Session, { id, po }: StoredCase): Promise<string[]> {
  const isUnsent = await unsentFields.select(userId, id);
  const orders = readCompanyPOs(po ?? '');
  const numbers =
    orders.length > 0
      ? orders.filter(({ companyId }) => isUnsent(`po||${companyId}`)).map((order) => order.po)
      : isUnsent('po')
        ? [readSinglePO(po ?? '')]
        : [];
  return numbers.filter((number) => !['', 'null'].includes(number));
}

/** What the user of a case that the server keeps as it is would otherwise miss too late, or never. */
export async function refusedChanges(session: Session, stored: StoredCase): Promise<string[]> {
  const { userId } = session;
  const [units, removed, numbers] = await Promise.all([
    usage.selectUsagesByCaseId(userId, stored.id),
    removedUsage.select(userId, stored.id),
    unsentPOs(session, stored),
  ]);
  const changed = new Set(units.filter(({ usageItemId }) => usageItemId).flatMap(changedChoices));
  const hasPrices = changed.delete('unitActualPrice');
  changed.delete('priceException');
  return [
    ...(hasPrices ? [message('msgPricesNotTaken')] : []),
    ...(changed.size + removed.length > 0 ? [message('msgUsageChangesNotTaken')] : []),
    ...numbers.map((number) => message('msgPONotTaken', number)),
  ];
}
