import { log } from '../../core/log.ts';
import { unchangedUsage } from '../../database/usage/unchangedUsage.ts';
import type { OpenCase } from './openCase.ts';

/** Going back without saving returns to the usage as it is now. Without a copy it leaves the usage alone. */
export async function copyUsage(openCase: OpenCase): Promise<void> {
  openCase.hasUsageCopy = await unchangedUsage.renew(openCase.userId, openCase.id).then(
    () => true,
    (error: unknown) => {
      log(`The usage of case ${openCase.id} cannot be copied.`, error);
      return false;
    },
  );
}
