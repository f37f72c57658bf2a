/** The items in the kits of the cases. Each row is one physical item. */
import type { ConfigType } from 'dayjs';
import { packDate } from '../../core/dates.ts';
import type { Id } from '../../core/id.ts';
import { searchText } from '../../core/searchText.ts';
import { executeReader } from '../commands.ts';
import { countRows } from '../countRows.ts';
import { idList } from '../idList.ts';
import { begins, holds } from '../searchCondition.ts';
import { replaceRows, type Steps, tableChanges } from '../steps.ts';
import { unsent } from '../unsentCases.ts';

export interface KitItem {
  /** A used unit refers to this id as `kitItemId`. */
  readonly id: number;
  readonly kitId: number;
  readonly catNum: string | null;
  readonly desc: string | null;
  readonly lotCode: string | null;
  readonly listPrice: number | null;
  readonly currencyCode: string | null;
  readonly statusCode: number | null;
  /** The number of the item's RFID tag, in decimal digits. */
  readonly rfid: string | null;
}

export interface KitItemRow extends KitItem {
  readonly userId: number;
}

interface CaseKitItem extends KitItemRow {
  readonly caseId: number;
}

/** The fields by which a used unit is recognised as a kit item. */
export type KitItemKeys = Pick<KitItem, 'id' | 'catNum' | 'lotCode' | 'rfid'>;

/** Selects the items in the case's kits. CROSS JOIN makes SQLite begin with the few kits, not with all kit items. */
const fromCase = `
  FROM assignedKits kits
    CROSS JOIN kitItems items ON items.userId = kits.userId AND items.kitId = kits.id
  WHERE kits.userId = ?1 AND kits.caseId = ?2`;

const ofCase = `SELECT kits.caseId, items.* ${fromCase}`;

const inOrder = 'ORDER BY items.catNum, items.lotCode';

const filtered = `
  ${ofCase}
    AND kits.caseKitInstanceStatusId IS NOT 7 AND items.catNum <> ''
    AND ${begins('items.catNum', '?3')}
    AND ${begins('items.lotCode', '?4')}
    AND ${holds('items."desc"', '?5')}
    AND ${holds('items.rfid', '?6')}
  ${inOrder} LIMIT ?7 OFFSET ?8`;

const changes = tableChanges({
  saveMultiple: (userId: Id, items: readonly KitItem[] | null | undefined): Steps => [
    replaceRows(
      'kitItems',
      { userId },
      ['catNum', 'desc', 'id', 'kitId', 'listPrice', 'lotCode', 'statusCode', 'currencyCode', 'rfid'],
      items,
    ),
  ],

  /**
   * Deletes the items in the kits of the given cases. A kit that also belongs to an unsent case keeps its items.
   * `caseIds` is a list, or a text such as "12,13".
   */
  deleteByCaseId: (userId: Id, caseIds: string | readonly Id[]): Steps => [
    {
      sql: `
        DELETE FROM kitItems
        WHERE userId = ?1 AND NOT (${unsent.kitItems}) AND kitId IN (
          SELECT id FROM assignedKits
          WHERE userId = ?1 AND caseId IN (SELECT value FROM json_each(?2)))`,
      values: [userId, idList(caseIds)],
    },
  ],

  /**
   * Deletes the kit items of the cases on these days. A kit that also belongs to an unsent case, or to a case on
   * another day, keeps its items.
   */
  removeOfDays: (userId: Id, start: ConfigType, end: ConfigType): Steps => [
    {
      sql: `
        DELETE FROM kitItems
        WHERE userId = ?1 AND NOT (${unsent.kitItems}) AND kitId NOT IN (
          SELECT id FROM assignedKits WHERE userId = ?1 AND caseId IN (
            SELECT id FROM caseHeaders
            WHERE userId = ?1 AND ifnull(procDateTime, '') NOT BETWEEN ?2 AND ?3))`,
      values: [userId, packDate(start), packDate(end)],
    },
  ],
});

export const KitItems = {
  ...changes,

  select(userId: Id, pageSize: number, offset: number, kitId: Id): Promise<KitItemRow[]> {
    const sql = `
      SELECT * FROM kitItems WHERE userId = ? AND kitId = ? ORDER BY catNum, lotCode LIMIT ? OFFSET ?`;
    return executeReader('customer', sql, [userId, kitId, pageSize, offset]);
  },

  async selectCount(userId: Id, kitId: Id): Promise<number> {
    const sql = 'SELECT count(*) AS count FROM kitItems WHERE userId = ? AND kitId = ?';
    const [row] = await executeReader<{ count: number }>('customer', sql, [userId, kitId]);
    return row?.count ?? 0;
  },

  /** Returns the number of kits that have items. */
  async getKitInstanceCount(userId: Id): Promise<number> {
    const sql = 'SELECT count(DISTINCT kitId) AS count FROM kitItems WHERE userId = ?';
    const [row] = await executeReader<{ count: number }>('customer', sql, [userId]);
    return row?.count ?? 0;
  },

  count: (userId: Id) => countRows('kitItems', userId),

  /**
   * Returns the items in the case's kits, but only the columns that are compared with used units, because this runs
   * after every scan and may read thousands of items.
   */
  selectByCaseId(userId: Id, caseId: Id): Promise<KitItemKeys[]> {
    const sql = `SELECT items.id, items.catNum, items.lotCode, items.rfid ${fromCase} ${inOrder}`;
    return executeReader('customer', sql, [userId, caseId]);
  },

  /**
   * Returns the kit items that the user can choose as used. `catNum` and `lotCode` match the beginning of a text,
   * `desc` and `rfid` any part. `page` starts at 0. If `size` is 0, all items are returned.
   */
  selectByCaseIdPaged(
    userId: Id,
    caseId: Id,
    catNum: string,
    lotCode: string,
    desc: string,
    rfid: string,
    page: number,
    size: number,
  ): Promise<CaseKitItem[]> {
    const texts = [catNum, lotCode, desc, rfid].map((text) => searchText(text || ''));
    const limits = size > 0 ? [size, page * size] : [-1, 0];
    return executeReader('customer', filtered, [userId, caseId, ...texts, ...limits]);
  },

  selectByCaseIdRFID(userId: Id, caseId: Id, rfid: string): Promise<CaseKitItem[]> {
    return executeReader('customer', `${ofCase} AND items.rfid = ?3 ${inOrder}`, [userId, caseId, rfid]);
  },
};
