/** The ways in which used items are replenished. One of them can be the default. */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { referenceTable } from '../referenceTable.ts';
import { serverSwitch } from '../serverSwitch.ts';

interface ReplenShippingMethodRecord {
  readonly id: number;
  readonly name?: string | null;
  readonly description?: string | null;
  readonly active?: unknown;
  readonly default?: unknown;
  readonly eRPCode?: string | null;
}

export interface ReplenShippingMethod {
  readonly id: number;
  readonly name: string | null;
  readonly description: string | null;
  /** 1 if the method can be chosen. */
  readonly active: 0 | 1;
  readonly isDefault: 0 | 1;
  readonly eRPCode: string | null;
}

const select = `
  SELECT id, name, description, active, isDefault, eRPCode FROM replenShippingMethods WHERE userId = ?`;

async function selectOne(
  condition: string,
  values: readonly Id[],
): Promise<ReplenShippingMethod | undefined> {
  const sql = `${select} AND ${condition} ORDER BY id LIMIT 1`;
  const [method] = await executeReader<ReplenShippingMethod>('customer', sql, values);
  return method;
}

export const replenShippingMethods = {
  ...referenceTable<ReplenShippingMethodRecord>({
    table: 'replenShippingMethods',
    columns: [
      'id',
      'name',
      'description',
      ['active', ({ active }) => serverSwitch(active)],
      ['isDefault', (method) => serverSwitch(method.default)],
      'eRPCode',
    ],
    removeError: [1132, 'msgErrorDownloadingReplShipMethods'],
  }),

  /** Returns the active methods. */
  selectAll(userId: Id): Promise<ReplenShippingMethod[]> {
    return executeReader('customer', `${select} AND active = 1 ORDER BY id`, [userId]);
  },

  selectDefault: (userId: Id) => selectOne('active = 1 AND isDefault = 1', [userId]),

  /** Returns the method even if it is inactive, because a used unit keeps the method with which it was entered. */
  selectById: (userId: Id, id: Id) => selectOne('id = ?', [userId, id]),
};
