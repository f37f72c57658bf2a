/** The stock of the locations, if the user has downloaded it. There is one row for each item, lot, kit and tag. */
import type { Id } from '../../core/id.ts';
import { searchText } from '../../core/searchText.ts';
import { executeReader } from '../commands.ts';
import { begins, holds } from '../searchCondition.ts';
import { replaceRows, type Steps, tableChanges } from '../steps.ts';

export interface StockRecord {
  readonly catNum: string;
  readonly lotCode: string | null;
  readonly description: string | null;
  readonly listPrice: string | number | null;
  readonly currencyCode: string;
  readonly kitName: string | null;
  readonly qty: number;
  /** The number of the tag in decimal digits. */
  readonly rfid: string | null;
  readonly businessUnitId: number | null;
}

interface StockRow extends StockRecord {
  readonly userId: number;
  readonly warehouseId: number;
}

const pageOfStock = `
  SELECT * FROM warehouseInventory
  WHERE userId = ?1 AND warehouseId = ?2
    AND ${begins('catNum', '?3')}
    AND ${holds('description', '?4')}
    AND ${holds('kitName', '?5')}
  ORDER BY catNum LIMIT ?6 OFFSET ?7`;

const changes = tableChanges({
  saveMultiple: (userId: Id, warehouseId: Id, stock: readonly StockRecord[]): Steps => [
    replaceRows(
      'warehouseInventory',
      { userId, warehouseId },
      [
        'catNum',
        'currencyCode',
        'description',
        'kitName',
        'listPrice',
        'lotCode',
        'qty',
        'rfid',
        'businessUnitId',
      ],
      stock,
    ),
  ],

  deleteByWarehouse: (userId: Id, warehouseId: Id): Steps => [
    {
      sql: 'DELETE FROM warehouseInventory WHERE userId = ? AND warehouseId = ?',
      values: [userId, warehouseId],
    },
  ],
});

export const warehouseInventory = {
  ...changes,

  async count(userId: Id, warehouseId: Id): Promise<number> {
    const sql = 'SELECT count(*) AS count FROM warehouseInventory WHERE userId = ? AND warehouseId = ?';
    const [row] = await executeReader<{ count: number }>('customer', sql, [userId, warehouseId]);
    return row?.count ?? 0;
  },

  /** Returns a page of the stock. Pages are counted from 0. */
  getPage(
    userId: Id,
    warehouseId: Id,
    cat: string,
    desc: string,
    kit: string,
    page: number,
    size: number,
  ): Promise<StockRow[]> {
    const texts = [cat, desc, kit].map(searchText);
    return executeReader('customer', pageOfStock, [userId, warehouseId, ...texts, size, page * size]);
  },

  selectInventoryByRFID(userId: Id, warehouseId: Id, rfid: string): Promise<StockRow[]> {
    const sql = 'SELECT * FROM warehouseInventory WHERE userId = ? AND warehouseId = ? AND rfid = ?';
    return executeReader('customer', sql, [userId, warehouseId, rfid]);
  },
};
