/**
 * Reads the usage of a case, as single units or as the lines that screens show. A line combines units that are equal in
 * everything that the user can choose.
 */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { catalogDescription } from '../lists/inventoryItem.ts';

interface UsageColumns {
  readonly userId: number;
  readonly caseId: number;
  /** The catalog number. Upper and lower case make no difference, here and in `lotCode`. */
  readonly catalog: string;
  readonly lotCode: string | null;
  /** The id of the kit item. An empty text, 0 or null if the unit is not from an assigned kit. */
  readonly kitItemId: number | '' | null;
  readonly quantity: number;
  /** The id of a replenish-to address. */
  readonly inventoryLoc: number | null;
  /** A copy of `inventoryLoc`, if the unit is not from an assigned kit. */
  readonly externalInventoryLoc: number | null;
  readonly replShipMethod: number | null;
  /** The id of a ship-to address. */
  readonly shipTo: number | null;
  readonly notes: string | null;
  readonly unitListPrice: number | null;
  /** The agreed price. Prices are compared as texts, so "0.00" and "0" are different. */
  readonly unitActualPrice: string | null;
  readonly total: number | null;
  readonly priceException: number | '' | null;
  readonly externalQuantity: number | null;
  readonly warehouseId: number | null;
  readonly externalWarehouseId: number | null;
  /** 1 if the server has accepted the unit, and the user has not changed it since. */
  readonly committedToServer: number;
  readonly date: string;
  readonly currencyCode: string;
  readonly description: string | null;
  /** 1 if the server does not know the catalog number. */
  readonly isInValid: number;
  /** The number of the RFID tag in decimal digits, or an empty text. */
  readonly rfid: string;
}

/** One used unit, as stored. */
export interface UsageRow extends UsageColumns {
  readonly id: number;
  /** The server's id of the unit. Null if the unit was not sent, 0 if it was sent but the id is not known yet. */
  readonly usageItemId: number | null;
  /** The number of the upload in which the unit was first sent. Later uploads have higher numbers. */
  readonly sending: number;
  /** 0: entered or scanned, 1: from an assigned kit. Only the server sets 2 and 3. */
  readonly usageTypeId: number | null;
  /** The server's values before the user changed the unit, as JSON. See `layChanges`. */
  readonly serverValues: string | null;
  /** The values that were sent in uploads without an answer, as a JSON list. */
  readonly sentValues: string | null;
}

interface AddressNames {
  readonly inventoryLocation: string | null;
  readonly shipToLocation: string | null;
}

/** Several equal units. Columns that are not compared have the values of the newest unit. */
export interface UsageLine extends UsageColumns, AddressNames {
  /** The row ids of the units, joined by ",". */
  readonly id: string;
  readonly quantity: number;
  readonly catalogDescription: string | null;
}

const addressNames = `
  (SELECT name FROM addresses WHERE userId = usage.userId AND id = usage.inventoryLoc) AS inventoryLocation,
  (SELECT name FROM addresses WHERE userId = usage.userId AND id = usage.shipTo) AS shipToLocation`;

// The columns that are not compared come from the row with the latest date, because of `max(date)`.
const lines = (condition: string, order: string) => `
  SELECT
    group_concat(id, ',' ORDER BY id) AS id, count(*) AS quantity, max(date) AS date,
    userId, caseId, catalog, lotCode, description, kitItemId, inventoryLoc, externalInventoryLoc, shipTo,
    replShipMethod, notes, unitListPrice, unitActualPrice, total, priceException, externalQuantity, warehouseId,
    externalWarehouseId, committedToServer, currencyCode, isInValid, rfid, ${addressNames},
    ${catalogDescription('usage')} AS catalogDescription
  FROM usage
  WHERE userId = ? AND caseId = ? ${condition}
  GROUP BY
    ifnull(nullif(kitItemId, 0), ''), catalog, lotCode, inventoryLoc, shipTo, replShipMethod, rfid, notes, unitActualPrice,
    priceException
  ORDER BY ${order}`;

const allLines = lines('', 'date DESC, committedToServer DESC, rfid DESC, catalog');

/** True if the server has the unit, even if the user has changed it since. */
const isKnown = 'ifnull(usageItemId, 0) > 0';
const knownLines = lines(`AND ${isKnown}`, 'rfid DESC, catalog, date DESC');

export const usageReads = {
  selectGroup: (userId: Id, caseId: Id): Promise<UsageLine[]> =>
    executeReader('customer', allLines, [userId, caseId]),

  /** Returns only the lines that the server has, because the prices of other lines are not known. */
  selectGroupCommitted: (userId: Id, caseId: Id): Promise<UsageLine[]> =>
    executeReader('customer', knownLines, [userId, caseId]),

  /** Returns true if the case has units that `selectGroupCommitted` leaves out. */
  async hasUnknown(userId: Id, caseId: Id): Promise<boolean> {
    const sql = `SELECT 1 FROM usage WHERE userId = ? AND caseId = ? AND NOT ${isKnown} LIMIT 1`;
    return (await executeReader('customer', sql, [userId, caseId])).length > 0;
  },

  /**
   * Returns the units in the order in which they were entered. Units with a server id are sorted by this id, because a
   * download changes their row ids.
   */
  selectGroupSync(userId: Id, caseId: Id): Promise<UsageRow[]> {
    const sql = `
      SELECT * FROM usage WHERE userId = ? AND caseId = ? ORDER BY nullif(usageItemId, 0) NULLS LAST, id`;
    return executeReader('customer', sql, [userId, caseId]);
  },

  selectUsagesByCaseId: (userId: Id, caseId: Id): Promise<UsageRow[]> =>
    executeReader('customer', 'SELECT * FROM usage WHERE userId = ? AND caseId = ? ORDER BY rfid DESC', [
      userId,
      caseId,
    ]),

  selectUsagesById: (id: Id): Promise<UsageRow[]> =>
    executeReader('customer', 'SELECT * FROM usage WHERE id = ?', [id]),

  /** Returns each RFID tag of the case with its catalog number and lot. */
  selectRFIDsByUserIdCaseId(
    userId: Id,
    caseId: Id,
  ): Promise<Pick<UsageRow, 'rfid' | 'catalog' | 'lotCode'>[]> {
    const sql = `
      SELECT DISTINCT rfid, catalog, lotCode FROM usage WHERE userId = ? AND caseId = ? AND trim(rfid) <> ''`;
    return executeReader('customer', sql, [userId, caseId]);
  },

  /** Returns null if the case has no usage. */
  async count(userId: Id, caseId: Id): Promise<number | null> {
    const sql = 'SELECT sum(quantity) AS count FROM usage WHERE userId = ? AND caseId = ?';
    const [row] = await executeReader<{ count: number | null }>('customer', sql, [userId, caseId]);
    return row?.count ?? null;
  },

  /** True if the case has units that only this device has, as far as the app knows. */
  async hasOwn(userId: Id, caseId: Id): Promise<boolean> {
    const sql = `
      SELECT 1 FROM usage
      WHERE userId = ? AND caseId = ? AND committedToServer = 0 AND ifnull(usageItemId, 0) = 0
        AND serverValues IS NULL
      LIMIT 1`;
    return (await executeReader('customer', sql, [userId, caseId])).length > 0;
  },

  /** True if the server has accepted units whose ids this device does not know yet. */
  async lacksIds(userId: Id, caseId: Id): Promise<boolean> {
    const sql = `
      SELECT 1 FROM usage
      WHERE userId = ? AND caseId = ? AND usageItemId = 0
        AND (committedToServer = 1 OR serverValues IS NOT NULL)
      LIMIT 1`;
    return (await executeReader('customer', sql, [userId, caseId])).length > 0;
  },

  async getNotCommittedCountByUserIdCaseId(userId: Id, caseId: Id): Promise<number> {
    const sql = `
      SELECT count(*) AS count FROM usage WHERE userId = ? AND caseId = ? AND committedToServer = 0`;
    const [row] = await executeReader<{ count: number }>('customer', sql, [userId, caseId]);
    return row?.count ?? 0;
  },
};
