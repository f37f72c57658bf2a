/** The copy of the open case's usage to which going back without saving returns. */
import { log } from '../../core/log.ts';
import { caseDetailFull } from '../../database/case/caseDetailFull.ts';
import { unchangedUsage } from '../../database/usage/unchangedUsage.ts';
import type { OpenCase } from './openCase.ts';

/** Of the usage that is stored. Each download and each upload brings another one. */
export async function usageTimestamp({ userId, id }: Pick<OpenCase, 'userId' | 'id'>): Promise<string> {
  return (await caseDetailFull.selectUnConfirmed(userId, id))?.usageTimestamp ?? '';
}

/** Resolves with the time stamp of the copied usage; with nothing when it could not be copied. */
export async function copyUsage(openCase: Pick<OpenCase, 'userId' | 'id'>): Promise<string | undefined> {
  try {
    // Read before the copy is taken, so that a download that comes between them is noticed later.
    const timestamp = await usageTimestamp(openCase);
    await unchangedUsage.renew(openCase.userId, openCase.id);
    return timestamp;
  } catch (error) {
    log(`The usage of case ${openCase.id} cannot be copied.`, error);
    return undefined;
  }
}
