/**
 * Reads the usage of a case: as single units, or as the lines that screens show, in which units that are alike in
 * everything the user can choose stand together.
 */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { catalogDescription } from '../lists/inventoryItem.ts';

interface UsageColumns {
  readonly userId: number;
  readonly caseId: number;
  /** Letter case does not count, nor in the lot. */
  readonly catalog: string;
  readonly lotCode: string | null;
  /** The item of an assigned kit from which the unit was taken; empty text, 0 or nothing for none. */
  readonly kitItemId: number | '' | null;
  readonly quantity: number;
  /** A replenish-to address. */
  readonly inventoryLoc: number | null;
  /** The same, for a unit that is not from an assigned kit. */
  readonly externalInventoryLoc: number | null;
  readonly replShipMethod: number | null;
  /** A ship-to address. */
  readonly shipTo: number | null;
  readonly notes: string | null;
  readonly unitListPrice: number | null;
  /** As it was written: "0.00" and "0" are two prices. */
  readonly unitActualPrice: string | null;
  readonly total: number | null;
  readonly priceException: number | '' | null;
  readonly externalQuantity: number | null;
  readonly warehouseId: number | null;
  readonly externalWarehouseId: number | null;
  /** 1 once the server has accepted the unit. */
  readonly committedToServer: number;
  readonly date: string;
  readonly currencyCode: string;
  readonly description: string | null;
  /** 1 when the server does not know the catalog number. */
  readonly isInValid: number;
  /** The tag's number in decimal digits; empty when there is none. */
  readonly rfid: string;
}

/** One used unit. */
export interface UsageRow extends UsageColumns {
  readonly id: number;
  /** The server's id of the unit; null while the unit was not sent, and 0 until the server has told the id. */
  readonly usageItemId: number | null;
  /** The same number for all units that first went out in one request, and higher for a later one. */
  readonly sending: number;
  /** 0 entered or scanned, 1 from an assigned kit; 2 and 3 come from the server. */
  readonly usageTypeId: number | null;
  /** What the server had in a unit before the user changed it; see `layChanges`. */
  readonly serverValues: string | null;
  /** A list of what the unit was like each time that it went out since, and nobody has answered. */
  readonly sentValues: string | null;
}

interface AddressNames {
  readonly inventoryLocation: string | null;
  readonly shipToLocation: string | null;
}

/** Units that are alike; what is not compared is that of the unit written last. */
export interface UsageLine extends UsageColumns, AddressNames {
  /** Row ids joined by ",". */
  readonly id: string;
  /** The number of units. */
  readonly quantity: number;
  /** What the catalog says of the item. */
  readonly catalogDescription: string | null;
}

const addressNames = `
  (SELECT name FROM addresses WHERE userId = usage.userId AND id = usage.inventoryLoc) AS inventoryLocation,
  (SELECT name FROM addresses WHERE userId = usage.userId AND id = usage.shipTo) AS shipToLocation`;

// The one `max` of the query decides which row of a group gives the columns that are not compared.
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

/** The server has the unit, also when it was changed here since. */
const isKnown = 'ifnull(usageItemId, 0) > 0';
const knownLines = lines(`AND ${isKnown}`, 'rfid DESC, catalog, date DESC');

export const usageReads = {
  selectGroup: (userId: Id, caseId: Id): Promise<UsageLine[]> =>
    executeReader('customer', allLines, [userId, caseId]),

  /** The lines that the server has, of which the prices are known. */
  selectGroupCommitted: (userId: Id, caseId: Id): Promise<UsageLine[]> =>
    executeReader('customer', knownLines, [userId, caseId]),

  /** Whether the case has units that `selectGroupCommitted` leaves out. */
  async hasUnknown(userId: Id, caseId: Id): Promise<boolean> {
    const sql = `SELECT 1 FROM usage WHERE userId = ? AND caseId = ? AND NOT ${isKnown} LIMIT 1`;
    return (await executeReader('customer', sql, [userId, caseId])).length > 0;
  },

  /** For the upload, in the order in which they were entered: downloaded ones have new rows. */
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

  /** Each tag of the case with its catalog number and lot. */
  selectRFIDsByUserIdCaseId(
    userId: Id,
    caseId: Id,
  ): Promise<Pick<UsageRow, 'rfid' | 'catalog' | 'lotCode'>[]> {
    const sql = `
      SELECT DISTINCT rfid, catalog, lotCode FROM usage WHERE userId = ? AND caseId = ? AND trim(rfid) <> ''`;
    return executeReader('customer', sql, [userId, caseId]);
  },

  /** The units of the case; null when it has no usage. */
  async count(userId: Id, caseId: Id): Promise<number | null> {
    const sql = 'SELECT sum(quantity) AS count FROM usage WHERE userId = ? AND caseId = ?';
    const [row] = await executeReader<{ count: number | null }>('customer', sql, [userId, caseId]);
    return row?.count ?? null;
  },

  /** Whether the case has units that only this device has, as far as anybody has told it. */
  async hasOwn(userId: Id, caseId: Id): Promise<boolean> {
    const sql = `
      SELECT 1 FROM usage
      WHERE userId = ? AND caseId = ? AND committedToServer = 0 AND ifnull(usageItemId, 0) = 0
        AND serverValues IS NULL
      LIMIT 1`;
    return (await executeReader('customer', sql, [userId, caseId])).length > 0;
  },

  /** Whether the server has accepted units under ids that this device has not heard of yet. */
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
