/**
 * The common part of the two tables of counted units. Each row is one unit, so a quantity of 3 is stored as three rows.
 */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { idList } from '../idList.ts';
import { catalogDescription } from '../lists/inventoryItem.ts';
import type { Steps } from '../steps.ts';
import { unsent } from '../unsentCases.ts';

/** 1 if the server has confirmed the unit, 2 if the last commit has failed, otherwise 0. */
type CommittedMark = 0 | 1 | 2;

export interface CountedItem {
  readonly catalog: string;
  readonly lotCode: string;
}

export interface CountedUnit extends CountedItem {
  readonly id: number;
  readonly description: string | null;
  readonly committedToServer: CommittedMark;
  /** 1 if the unit was sent. The server may have the unit even if the answer was lost. */
  readonly wasSent: 0 | 1;
}

export interface CountTotals {
  readonly count: number;
  /** The number of these units that the server does not have yet. */
  readonly unsent: number;
  /** The number of unsent units that the server may have, because they were sent, but got no answer. */
  readonly unanswered: number;
}

/** A place with counted units that the server does not have yet. */
export interface UnsentPlace {
  readonly id: number;
  readonly name: string;
  readonly branchName?: undefined;
}

/** `place` is the column with the id of the counted place. `list` is the table with all places of this kind. */
export function countTable(
  table: 'inventoryCount' | 'inventoryCountWarehouse',
  place: string,
  list: 'hospitals' | 'warehouses',
) {
  const ofPlace = `userId = ? AND ${place} = ?`;
  return {
    reads: {
      selectGroup<Unit = CountedUnit>(
        userId: Id,
        placeId: Id,
        pageSize: number,
        offset: number,
      ): Promise<Unit[]> {
        const sql = `
          SELECT rowid AS id, *, ${catalogDescription(table)} AS description FROM ${table}
          WHERE ${ofPlace} ORDER BY rowid DESC LIMIT ? OFFSET ?`;
        return executeReader('customer', sql, [userId, placeId, pageSize, offset]);
      },

      async selectById(userId: Id, id: Id): Promise<CountedUnit | undefined> {
        const sql = `SELECT rowid AS id, * FROM ${table} WHERE userId = ? AND rowid = ?`;
        return (await executeReader<CountedUnit>('customer', sql, [userId, id]))[0];
      },

      async selectCount(userId: Id, placeId: Id): Promise<CountTotals> {
        const sql = `
          SELECT count(*) AS count, count(nullif(committedToServer, 1)) AS unsent,
            count(iif(wasSent AND committedToServer IS NOT 1, 1, NULL)) AS unanswered
          FROM ${table} WHERE ${ofPlace}`;
        const [totals] = await executeReader<CountTotals>('customer', sql, [userId, placeId]);
        return totals ?? { count: 0, unsent: 0, unanswered: 0 };
      },

      async selectQuantity(userId: Id, placeId: Id, { catalog, lotCode }: CountedItem): Promise<number> {
        const sql = `
          SELECT count(*) AS quantity FROM ${table} WHERE ${ofPlace} AND catalog = ? AND lotCode = ?`;
        const values = [userId, placeId, catalog, lotCode];
        const [row] = await executeReader<{ quantity: number }>('customer', sql, values);
        return row?.quantity ?? 0;
      },

      selectUnsentPlaces(userId: Id): Promise<UnsentPlace[]> {
        const sql = `
          SELECT ${place} AS id, ifnull(max(placeName), ${place} || '') AS name FROM ${table}
          WHERE userId = ? AND ${unsent[table]} GROUP BY ${place} ORDER BY name`;
        return executeReader('customer', sql, [userId]);
      },
    },

    changes: {
      /** Stores the name of the place with its units, because the place may be deleted before its units are sent. */
      noteName: (userId: Id, placeId: Id): Steps => [
        {
          sql: `
            UPDATE ${table} SET placeName = (SELECT name FROM ${list} WHERE userId = ?1 AND id = ?2)
            WHERE userId = ?1 AND ${place} = ?2 AND placeName IS NULL`,
          values: [userId, placeId],
        },
      ],

      removeAll: (userId: Id, placeId: Id): Steps => [
        { sql: `DELETE FROM ${table} WHERE ${ofPlace}`, values: [userId, placeId] },
      ],

      removeById: (userId: Id, id: Id): Steps => [
        { sql: `DELETE FROM ${table} WHERE userId = ? AND rowid = ?`, values: [userId, id] },
      ],

      /** Call this before the units are sent, because the answer may be lost. */
      markAsSent: (ids: readonly number[]): Steps => [
        {
          sql: `UPDATE ${table} SET wasSent = 1 WHERE rowid IN (SELECT value FROM json_each(?))`,
          values: [idList(ids)],
        },
      ],

      /** Call this after the server has confirmed the request that contained these units. */
      markAsCommitted: (ids: readonly number[]): Steps => [
        {
          sql: `UPDATE ${table} SET committedToServer = 1 WHERE rowid IN (SELECT value FROM json_each(?))`,
          values: [idList(ids)],
        },
      ],

      markAsFailed: (userId: Id, placeId: Id): Steps => [
        {
          sql: `UPDATE ${table} SET committedToServer = 2 WHERE ${ofPlace} AND committedToServer <> 1`,
          values: [userId, placeId],
        },
      ],
    },
  };
}
