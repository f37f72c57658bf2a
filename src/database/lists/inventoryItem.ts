/** The catalog, and the GTINs (numbers in barcodes) of its items. */
import type { Id } from '../../core/id.ts';
import { searchText } from '../../core/searchText.ts';
import { executeReader } from '../commands.ts';
import { idList } from '../idList.ts';
import { referenceTable } from '../referenceTable.ts';
import { renewedList } from '../renewedList.ts';
import { begins, holds, loosePattern } from '../searchCondition.ts';

/** An item as the server sends it. */
export interface CatalogRecord {
  readonly id: number;
  readonly catNum: string;
  readonly lstpc: number;
  /** A form-encoded text, such as "Bone+screw". */
  readonly description?: string | null;
  readonly ptype?: string | null;
  readonly categoryDescription?: string | null;
  readonly mkDiv?: string | null;
  readonly mkDivDescription?: string | null;
  readonly currencyCode?: string | null;
  readonly capItem: number;
  readonly businessUnitId?: number | null;
}

interface GtinRecord {
  readonly gtin: string;
  readonly inventoryItemId: number;
}

export interface CatalogItem {
  readonly userId: number;
  readonly id: number;
  readonly catNum: string;
  readonly unitListPrice: number;
  readonly ptype: string;
  readonly ptypedesc: string;
  readonly mkdiv: string;
  readonly mkdivdesc: string;
  readonly description: string;
  readonly currencyCode: string;
  /** 1 if a price cap covers the item. Such items cannot be requested for a case. */
  readonly capItem: number;
  readonly businessUnitId: number | null;
}

/**
 * Returns SQL that reads the catalog's description of the item in a row of `table`. The row itself may have no
 * description, for example if the item was recorded on this device.
 */
export const catalogDescription = (table: string): string => `
  (SELECT description FROM inventoryItem
    WHERE userId = ${table}.userId AND catNum IN (${table}.catalog, upper(${table}.catalog)) LIMIT 1)`;

/** Decodes a form-encoded text. Returns any other text unchanged. */
function decodeForm(text: string): string {
  try {
    return decodeURIComponent(text.replaceAll('+', ' '));
  } catch {
    return text;
  }
}

const items = referenceTable<CatalogRecord>({
  table: 'inventoryItem',
  columns: [
    'id',
    'catNum',
    ['description', ({ description }) => decodeForm(description ?? '')],
    ['unitListPrice', 'lstpc'],
    ['ptype', ({ ptype }) => ptype ?? ''],
    ['ptypedesc', ({ categoryDescription }) => categoryDescription ?? ''],
    ['mkdiv', ({ mkDiv }) => mkDiv ?? ''],
    ['mkdivdesc', ({ mkDivDescription }) => mkDivDescription ?? ''],
    'currencyCode',
    'capItem',
    'businessUnitId',
  ],
  removeError: [1124, 'msgErrorDownloadingCatalog'],
});

const gtins = referenceTable<GtinRecord>({
  table: 'gtinToInventoryItem',
  columns: ['gtin', 'inventoryItemId'],
  removeError: [1127, 'msgErrorDownloadingGtins'],
});

/**
 * Finds items by the beginning of the catalog number and a part of the description. "%" matches any text and "_" any
 * character. The inner query reads only the index, which is much faster than the table.
 */
const pageOfCatalog = (condition: string) => `
  SELECT * FROM inventoryItem
  WHERE rowid IN (
    SELECT rowid FROM inventoryItem
    WHERE userId = ?1 ${condition}
      AND catNum LIKE ?6 AND description LIKE '%' || ?7
      AND ${begins('catNum', '?2')}
      AND ${holds('description', '?3')}
    ORDER BY catNum
    LIMIT ?4 OFFSET ?5
  )
  ORDER BY catNum`;

const allItems = pageOfCatalog('');
const itemsWithoutCap = pageOfCatalog('AND capItem = 0');

async function readPage(sql: string, userId: Id, cat: string, desc: string, page: number, size: number) {
  const texts = [cat, desc].map(searchText);
  const values = [userId, ...texts, size, page * size, ...texts.map(loosePattern)];
  return orNull(await executeReader<CatalogItem>('customer', sql, values));
}

const orNull = <Row>(rows: Row[]) => (rows.length > 0 ? rows : null);

const renewedItems = renewedList<CatalogRecord>({
  table: 'inventoryItem',
  index: 'inventoryItemSearch',
  storing: (userId, list) => [items.storing(userId, list)],
});

/** Deletes the old rows of downloaded GTINs. The table has no key, so a new row does not replace the old row. */
const removeOldGtins = `
  DELETE FROM gtinToInventoryItem
  WHERE userId = ? AND rowid <= ? AND gtin IN (SELECT value FROM json_each(?))`;

const renewedGtins = renewedList<GtinRecord>({
  table: 'gtinToInventoryItem',
  index: 'gtinToInventoryItemByGtin',
  storing: (userId, list, lastOldRow) => [
    gtins.storing(userId, list),
    { sql: removeOldGtins, values: [userId, lastOldRow, idList(list.map(({ gtin }) => gtin))] },
  ],
});

export const inventoryItem = {
  saveItems: items.saveMultiple,
  deleteItems: items.remove,
  count: items.count,
  renewedItems,

  saveGtins: gtins.saveMultiple,
  deleteGtins: gtins.remove,
  countGtins: gtins.count,
  renewedGtins,

  /** Returns null if the GTIN or its item is not stored. */
  async findCatalogNumber(
    userId: Id,
    gtin: string,
  ): Promise<Pick<CatalogItem, 'catNum' | 'unitListPrice' | 'description'> | null> {
    const sql = `
      SELECT catNum, unitListPrice, description FROM inventoryItem
      WHERE userId = ?1 AND id = (
        SELECT inventoryItemId FROM gtinToInventoryItem WHERE userId = ?1 AND gtin = ?2 ORDER BY rowid LIMIT 1
      )`;
    const [item] = await executeReader<CatalogItem>('customer', sql, [userId, gtin]);
    return item ?? null;
  },

  async hasCatalogNumber(userId: Id, catNum: string): Promise<boolean> {
    const sql = 'SELECT 1 FROM inventoryItem WHERE userId = ? AND catNum = ? LIMIT 1';
    return (await executeReader('customer', sql, [userId, catNum])).length > 0;
  },

  /** True if the catalog contains neither the number nor its form in capital letters. False if no catalog is stored. */
  async lacksCatalogNumber(userId: Id, catNum: string): Promise<boolean> {
    const sql = `
      SELECT 1 WHERE EXISTS (SELECT 1 FROM inventoryItem WHERE userId = ?1)
        AND NOT EXISTS (SELECT 1 FROM inventoryItem WHERE userId = ?1 AND catNum IN (?2, upper(?2)))`;
    return (await executeReader('customer', sql, [userId, catNum])).length > 0;
  },

  /**
   * Finds an item by the catalog number on its label, which has no dashes. For example, VPK-F01 is printed as VPKF01.
   * Returns undefined if several items fit.
   */
  async findWithDashes(
    userId: Id,
    printed: string,
  ): Promise<Pick<CatalogItem, 'catNum' | 'description'> | undefined> {
    const sql = `
      SELECT catNum, description FROM inventoryItem
      WHERE userId = ? AND replace(catNum, '-', '') = upper(?)
      GROUP BY catNum LIMIT 2`;
    const [item, other] = await executeReader<CatalogItem>('customer', sql, [userId, printed]);
    return other ? undefined : item;
  },

  /** `ids` contains ids with "," between them. */
  async getByIds(ids: string, userId: Id): Promise<CatalogItem[] | null> {
    const sql = 'SELECT * FROM inventoryItem WHERE userId = ? AND id IN (SELECT value FROM json_each(?))';
    return orNull(await executeReader<CatalogItem>('customer', sql, [userId, idList(ids)]));
  },

  /** Returns a page of the catalog, or null after the last page. Pages are counted from 0. */
  getPage: (userId: Id, cat: string, desc: string, page: number, size: number) =>
    readPage(allItems, userId, cat, desc, page, size),

  getPageNoCapItem: (userId: Id, cat: string, desc: string, page: number, size: number) =>
    readPage(itemsWithoutCap, userId, cat, desc, page, size),
};
