/** The answers that can be chosen if a case revises an earlier surgery. */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { referenceTable } from '../referenceTable.ts';
import { serverSwitch } from '../serverSwitch.ts';

/** A choice as the server sends it. */
export interface SentChoice {
  readonly id: number;
  readonly name?: string | null;
  readonly active?: unknown;
  readonly default?: unknown;
}

export interface RevisedChoice {
  readonly id: number;
  readonly name: string | null;
  readonly active: 0 | 1;
  readonly isDefault: 0 | 1;
}

const { saveMultiple } = referenceTable<SentChoice>({
  table: 'manufRevisedChoises',
  columns: [
    'id',
    'name',
    ['active', (choice) => serverSwitch(choice.active)],
    ['isDefault', (choice) => serverSwitch(choice.default)],
  ],
  removeError: [1131, 'msgErrorDownloadingMfgr'],
});

export const manufRevisedChoises = {
  /** Stores the choices. Choices that the server no longer sends are kept, because cases may contain them. */
  save: saveMultiple,

  selectAll(userId: Id): Promise<RevisedChoice[]> {
    const sql = 'SELECT id, name, active, isDefault FROM manufRevisedChoises WHERE userId = ? ORDER BY id';
    return executeReader('customer', sql, [userId]);
  },
};
