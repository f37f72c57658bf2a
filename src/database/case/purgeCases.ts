/** Keeps the device to the days that the user works with. */
import type { ConfigType } from 'dayjs';
import type { Id } from '../../core/id.ts';
import { executeTransaction } from '../commands.ts';
import { assignedKits } from './assignedKits.ts';
import { caseDetailFull } from './caseDetailFull.ts';
import { caseHeaders } from './caseHeaders.ts';
import { KitItems } from './KitItems.ts';
import type { SparedDays } from './purgeWindow.ts';

/** Kits are found by their case, and kit items by their kit, so the headers go last. */
const tables = [KitItems, assignedKits, caseDetailFull, caseHeaders];

/**
 * Removes the user's cases up to and including the day `lower` and from the day `upper` on, each with its kits and
 * their items. Cases of the spared days stay, the open one, and those that the server does not have in full.
 */
export function purgeCases(
  userId: Id,
  lower: ConfigType,
  upper: ConfigType,
  spared?: SparedDays,
): Promise<void> {
  return executeTransaction('customer', () =>
    tables.flatMap((table) => table.steps.removeOld(userId, lower, upper, spared)),
  );
}
