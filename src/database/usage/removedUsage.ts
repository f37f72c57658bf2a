/**
 * The units that the user has removed since the server last accepted the usage of a case. Were they only deleted, they
 * would come back with the usage of somebody who has changed it meanwhile.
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

/** What the server never had leaves no trace. */
const insert = `
  INSERT INTO removedUsage (${columns}, isSaved) SELECT ${columns}, 0 FROM usage WHERE usageItemId IS NOT NULL`;

const changes = tableChanges({
  /** Before the units are deleted. So in `addAll`. */
  add: (ids: Id | readonly Id[]): Steps => [
    { sql: `${insert} AND id IN (SELECT value FROM json_each(?))`, values: [idList(ids)] },
  ],

  addAll: (userId: Id, caseId: Id): Steps => [
    { sql: `${insert} AND userId = ? AND caseId = ?`, values: [userId, caseId] },
  ],

  /** Which lines of the server these removals are for. */
  setServerIds: (units: readonly Pick<UsageRow, 'id' | 'usageItemId'>[]): Steps => [
    {
      sql: 'UPDATE removedUsage SET usageItemId = ? WHERE id = ?',
      data: units,
      properties: ['usageItemId', 'id'],
    },
  ],

  /** The server does not have these units, or not any more. */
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
