/** The table of units that were counted in hospitals. The server only gets the number of units of each item and lot. */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { type Steps, tableChanges } from '../steps.ts';
import { writeTime } from '../writeTime.ts';
import { type CountedItem, countTable } from './countTable.ts';

export interface CountedGroup extends CountedItem {
  readonly quantity: number;
  /** The row ids of the units, as a JSON list. */
  readonly ids: string;
}

const { reads, changes } = countTable('inventoryCount', 'hospitalID', 'hospitals');

const operations = tableChanges({
  save: (userId: Id, hospitalID: Id, { catalog, lotCode }: CountedItem, quantity = 1): Steps => [
    {
      sql: `
        INSERT INTO inventoryCount (userId, hospitalID, catalog, lotCode, committedToServer, date)
        VALUES (?, ?, ?, ?, 0, ?)`,
      data: Array<CountedItem>(quantity).fill({ catalog, lotCode }),
      params: [userId, hospitalID],
      properties: ['catalog', 'lotCode'],
      customParams: [writeTime()],
    },
    ...changes.noteName(userId, hospitalID),
  ],

  removeByEntry: (userId: Id, hospitalID: Id, { catalog, lotCode }: CountedItem): Steps => [
    {
      sql: 'DELETE FROM inventoryCount WHERE userId = ? AND hospitalID = ? AND catalog = ? AND lotCode = ?',
      values: [userId, hospitalID, catalog, lotCode],
    },
  ],

  removeByHospital: changes.removeAll,
  removeById: changes.removeById,
  markAsSent: changes.markAsSent,
  updateGroupCommitted: changes.markAsCommitted,
  markAsFailed: changes.markAsFailed,
});

export const inventoryCount = {
  ...operations,
  ...reads,

  /** Returns each item and lot that has unsent units, with the number of these units. */
  selectGroupToSync(userId: Id, hospitalID: Id): Promise<CountedGroup[]> {
    const sql = `
      SELECT catalog, lotCode, count(*) AS quantity, json_group_array(rowid) AS ids FROM inventoryCount
      WHERE userId = ? AND hospitalID = ? AND committedToServer <> 1
      GROUP BY catalog, lotCode ORDER BY catalog, lotCode`;
    return executeReader('customer', sql, [userId, hospitalID]);
  },
};
