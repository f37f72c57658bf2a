/**
 * The fields that the user is not allowed to change in existing cases. The ids are the numbers in `USER_PERMISSION`.
 */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { referenceTable } from '../referenceTable.ts';

interface UserPermission {
  readonly id: number;
  readonly name: string;
}

export const userPreferences = {
  ...referenceTable<UserPermission>({
    table: 'userPreferences',
    columns: ['id', 'name'],
    removeError: [1137, 'msgErrorDownloadingUserPrefs'],
  }),

  select(userId: Id): Promise<UserPermission[]> {
    return executeReader('customer', 'SELECT id, name FROM userPreferences WHERE userId = ?', [userId]);
  },
};
