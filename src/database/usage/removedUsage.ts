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

/** Its `usageItemId` is null when it turns out that the server never had it. */
export interface RemovedUnit extends UsageRow {
  /** 0 while going back takes the removal back. */
  readonly isStored: 0 | 1;
}

const columns = columnNames('usage')
  .filter((column) => column !== 'id')
  .join(', ');

/** What the server never had leaves no trace. */
const insert = `
  INSERT INTO removedUsage (${columns}) SELECT ${columns} FROM usage WHERE usageItemId IS NOT NULL`;

const changes = tableChanges({
  /** Before the units are deleted. So in `addAll`. */
  add: (ids: Id | readonly Id[]): Steps => [
    { sql: `${insert} AND id IN (SELECT value FROM json_each(?))`, values: [idList(ids)] },
  ],

  addAll: (userId: Id, caseId: Id): Steps => [
    { sql: `${insert} AND userId = ? AND caseId = ?`, values: [userId, caseId] },
  ],

  /** From now on going back does not take these removals back. */
  keep: (userId: Id, caseId: Id): Steps => [
    { sql: 'UPDATE removedUsage SET isStored = 1 WHERE userId = ? AND caseId = ?', values: [userId, caseId] },
  ],

  /** Null for units that the server never had. They stay for going back. */
  setServerIds: (units: readonly { readonly id: number; readonly usageItemId: Id | null }[]): Steps => [
    {
      sql: 'UPDATE removedUsage SET usageItemId = ? WHERE id = ?',
      data: units,
      properties: ['usageItemId', 'id'],
    },
  ],

  /** The server has accepted these removals, or the units are there again. */
  removeAccepted: (units: readonly RemovedUnit[]): Steps => [
    { sql: 'DELETE FROM removedUsage WHERE id = ?', data: units, properties: ['id'] },
  ],

  removeByCaseId: (userId: Id, caseId: Id): Steps => [
    { sql: 'DELETE FROM removedUsage WHERE userId = ? AND caseId = ?', values: [userId, caseId] },
  ],
});

export const removedUsage = {
  ...changes,

  select: (userId: Id, caseId: Id): Promise<RemovedUnit[]> =>
    executeReader('customer', 'SELECT * FROM removedUsage WHERE userId = ? AND caseId = ?', [userId, caseId]),
};
