/**
 * The units that the user has removed, until the server has accepted the removal. Without this list, a download of the
 * usage would restore these units, because the server still has them.
 */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { idList } from '../idList.ts';
import { columnNames } from '../schema/tables.ts';
import { type Steps, tableChanges } from '../steps.ts';
import type { UsageRow } from './usageReads.ts';

const columns = columnNames('usage')
  .filter((column) => column !== 'id' && column !== 'isSaved')
  .join(', ');

/** Copies units to `removedUsage`, except for units that were never sent. */
const insert = `
  INSERT INTO removedUsage (${columns}, isSaved) SELECT ${columns}, 0 FROM usage WHERE usageItemId IS NOT NULL`;

const changes = tableChanges({
  /** Must run before the units are deleted from `usage`. This also applies to `addAll`. */
  add: (ids: Id | readonly Id[]): Steps => [
    { sql: `${insert} AND id IN (SELECT value FROM json_each(?))`, values: [idList(ids)] },
  ],

  addAll: (userId: Id, caseId: Id): Steps => [
    { sql: `${insert} AND userId = ? AND caseId = ?`, values: [userId, caseId] },
  ],

  setServerIds: (units: readonly Pick<UsageRow, 'id' | 'usageItemId'>[]): Steps => [
    {
      sql: 'UPDATE removedUsage SET usageItemId = ? WHERE id = ?',
      data: units,
      properties: ['usageItemId', 'id'],
    },
  ],

  /** Deletes units from `removedUsage`. Called when the server no longer has these units. */
  removeAccepted: (units: readonly Pick<UsageRow, 'id'>[]): Steps => [
    { sql: 'DELETE FROM removedUsage WHERE id = ?', data: units, properties: ['id'] },
  ],

  removeByCaseId: (userId: Id, caseId: Id): Steps => [
    { sql: 'DELETE FROM removedUsage WHERE userId = ? AND caseId = ?', values: [userId, caseId] },
  ],
});

export const removedUsage = {
  ...changes,

  select: (userId: Id, caseId: Id): Promise<UsageRow[]> =>
    executeReader('customer', 'SELECT * FROM removedUsage WHERE userId = ? AND caseId = ?', [userId, caseId]),
};
