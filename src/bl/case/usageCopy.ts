import { log } from '../../core/log.ts';
import { unchangedUsage } from '../../database/usage/unchangedUsage.ts';
import type { OpenCase } from './openCase.ts';

/** Copies the usage, so that it can be restored if the user leaves the case without saving. Never rejects. */
export async function copyUsage(openCase: OpenCase): Promise<void> {
  openCase.hasUsageCopy = await unchangedUsage.renew(openCase.userId, openCase.id).then(
    () => true,
    (error: unknown) => {
      log(`The usage of case ${openCase.id} cannot be copied.`, error);
      return false;
    },
  );
}
