/**
 * The used units of all cases. Each row is one unit, which has one of these states:
 *
 * - entered (`isSaved` 0): recorded, but deleted if the user leaves the case without saving.
 * - saved (`isSaved` 1, `usageItemId` null): the user has saved the case, or was interrupted, for example signed out.
 * - sent (`usageItemId` 0, `sending`, `sentValues`): the server has not answered, but may have the unit.
 * - accepted (`committedToServer` 1, `usageItemId`): the server has the unit. The next download contains its id.
 *
 * If the user changes an accepted unit, `committedToServer` becomes 0, and `serverValues` keeps the server's values. If
 * the user removes a unit that the server may have, `removedUsage` keeps the unit until the server has accepted the
 * removal.
 *
 * Somebody else may change the usage on the server meanwhile. `synchronization/usage/usagePlan.ts` merges both
 * versions. In the same folder, `unitLines.ts` finds the server's line of a unit, `unansweredUsage.ts` finds out which
 * units have arrived if an upload got no answer, and `usedTwice.ts` finds units that two users have recorded.
 */
import type { Id } from '../../core/id.ts';
import type { SqlValue } from '../commands.ts';
import { idList } from '../idList.ts';
import { replaceRows, type Steps, tableChanges } from '../steps.ts';
import { writeTime } from '../writeTime.ts';
import { chosenValues, keepSentValues, keepServerValues } from './unitChanges.ts';
import { type UsageRow, usageReads } from './usageReads.ts';

const writtenColumns = [
  'catalog',
  'lotCode',
  'kitItemId',
  'quantity',
  'inventoryLoc',
  'externalInventoryLoc',
  'shipTo',
  'unitListPrice',
  'unitActualPrice',
  'priceException',
  'total',
  'notes',
  'externalQuantity',
  'warehouseId',
  'externalWarehouseId',
  'replShipMethod',
  'currencyCode',
  'description',
  'rfid',
  'usageTypeId',
] as const satisfies readonly (keyof UsageRow)[];

type WrittenColumns = Readonly<Record<(typeof writtenColumns)[number], SqlValue>>;

/** A unit that was recorded on this device. */
export interface NewUsage extends WrittenColumns {
  readonly userId: Id;
  readonly caseId: Id;
  readonly committedToServer: 0 | 1;
  readonly currencyCode: string;
  readonly rfid: string;
}

/** A usage line from the server. */
export interface DownloadedUsage extends WrittenColumns {
  /** The server's id of the unit. */
  readonly id: Id;
}

const editedColumns = [
  'catalog',
  'lotCode',
  'quantity',
  'inventoryLoc',
  'shipTo',
  'notes',
  'replShipMethod',
  'description',
  'usageTypeId',
  'kitItemId',
] as const satisfies readonly (keyof UsageRow)[];

type EditedUsage = Readonly<Record<(typeof editedColumns)[number], SqlValue>>;

export interface KitLink {
  readonly id: number;
  /** The id of the kit item, or an empty text if the unit is not from a kit. */
  readonly kitItemId: number | '';
}

const replacedColumns = [
  ...writtenColumns,
  'priceException',
  'usageItemId',
  'committedToServer',
  'serverValues',
  'sentValues',
] as const satisfies readonly (keyof UsageRow)[];

export type ReplacedUnit = Readonly<Record<(typeof replacedColumns)[number], SqlValue>> & {
  readonly id: number;
};

/** The price that was agreed for one unit. */
interface PricedUnit {
  readonly id: number;
  /** The price with two decimals. Prices are compared as texts, so "9.5" and "9.50" would be shown in two lines. */
  readonly unitSellingPrice: string;
  readonly notes: string;
  readonly discrepancyCode: Id;
}

const insertedColumns = ['userId', 'caseId', ...writtenColumns, 'committedToServer'] as const;
const insert = `
  INSERT INTO usage (${insertedColumns.join(', ')}, date, isSaved)
  VALUES (${insertedColumns.map(() => '?').join(', ')}, ?, 0)`;

const edit = `
  UPDATE usage
  SET ${editedColumns.map((column) => `${column} = ?`).join(', ')}, externalInventoryLoc = ?, committedToServer = 0,
    ${keepServerValues}
  WHERE id IN (SELECT value FROM json_each(?))`;

/**
 * Changes the price of a unit. If the unit was deleted, this statement inserts a row without a `userId`, which the
 * table refuses. So the whole transaction fails, and no price is changed.
 */
const price = `
  INSERT INTO usage (id, userId, caseId, unitActualPrice, notes, priceException, date)
  VALUES (?1, (SELECT userId FROM usage WHERE id = ?1), 0, ?2, ?3, ?4, ?5)
  ON CONFLICT (id) DO UPDATE SET
    unitActualPrice = excluded.unitActualPrice, notes = excluded.notes, priceException = excluded.priceException,
    date = excluded.date, committedToServer = 0, ${keepServerValues}`;

/** Adds lines from the server. The caller must delete the old lines in the same transaction. */
const saveMultiple = (
  userId: Id,
  caseId: Id,
  lines: readonly DownloadedUsage[] | null | undefined,
  committedToServer: 0 | 1,
): Steps => [
  replaceRows(
    'usage',
    { userId, caseId, committedToServer, date: writeTime() },
    [...writtenColumns, 'usageItemId'],
    lines?.map((line) => ({ ...line, usageItemId: line.id })),
  ),
];

const removeDoubled = `
  DELETE FROM usage WHERE userId = ?1 AND caseId = ?2 AND committedToServer = 1 AND usageItemId IN (
    SELECT usageItemId FROM usage WHERE userId = ?1 AND caseId = ?2 AND committedToServer = 0)`;

const changes = tableChanges({
  saveMultiple,

  insertMultiple(units: readonly NewUsage[]): Steps {
    const time = writeTime();
    // Add digits to the time, so that units of the same millisecond stay in order.
    const timeOf = (_: unknown, index: number) => `${time}${String(index).padStart(6, '0')}`;
    return [{ sql: insert, data: units, properties: insertedColumns, customParams: [timeOf] }];
  },

  /** Links each unit to its kit item. This does not count as a change by the user. */
  linkToKits: (links: readonly KitLink[]): Steps => [
    {
      sql: `
        UPDATE usage SET kitItemId = ?1, usageTypeId = ?1 <> '', externalInventoryLoc = iif(?1 = '', inventoryLoc, 0)
        WHERE id = ?2`,
      data: links,
      properties: ['kitItemId', 'id'],
    },
  ],

  /** `ids`, here and in `updateUsage`: one row id, a list of row ids, or a text like "12,13". */
  removeByIds: (ids: Id | readonly Id[]): Steps => [
    { sql: 'DELETE FROM usage WHERE id IN (SELECT value FROM json_each(?))', values: [idList(ids)] },
  ],

  removeByCaseId: (userId: Id, caseId: Id): Steps => [
    { sql: 'DELETE FROM usage WHERE userId = ? AND caseId = ?', values: [userId, caseId] },
  ],

  updateUsage: (usage: EditedUsage, ids: Id | readonly Id[]): Steps => [
    {
      sql: edit,
      values: [
        ...editedColumns.map((column) => usage[column]),
        Number(usage.kitItemId) ? 0 : usage.inventoryLoc,
        idList(ids),
      ],
    },
  ],

  /** Rejects if one of the units was deleted. */
  updatePricingUsageItems: (units: readonly PricedUnit[]): Steps => [
    {
      sql: price,
      data: units,
      properties: ['id', 'unitSellingPrice', 'notes', 'discrepancyCode'],
      customParams: [writeTime()],
    },
  ],

  /** Stores the server's current prices in all units that were not changed on this device. */
  setPrices: (userId: Id, caseId: Id, lines: readonly DownloadedUsage[]): Steps => [
    {
      sql: `
        UPDATE usage SET unitListPrice = ?3, unitActualPrice = ?4, priceException = ?5
        WHERE userId = ?1 AND caseId = ?2 AND usageItemId = ?6 AND committedToServer = 1`,
      data: lines,
      params: [userId, caseId],
      properties: ['unitListPrice', 'unitActualPrice', 'priceException', 'id'],
    },
  ],

  commit: (units: readonly Pick<UsageRow, 'id'>[]): Steps => [
    {
      sql: 'UPDATE usage SET committedToServer = 1, serverValues = NULL, sentValues = NULL WHERE id = ?',
      data: units,
      properties: ['id'],
    },
  ],

  /** Records that the server has used the list price for these units. The next upload sends the user's price. */
  setListPriceOnServer: (units: readonly Pick<UsageRow, 'id'>[]): Steps => [
    {
      sql: `
        UPDATE usage
        SET committedToServer = 0, serverValues = json_set(${chosenValues}, '$.unitActualPrice', unitListPrice)
        WHERE id = ?`,
      data: units,
      properties: ['id'],
    },
  ],

  /**
   * Before an upload, sets `usageItemId` to 0, because the server may have the units from then on. If the server
   * refuses or never receives the upload, sets `usageItemId` back to null. `sending`: the number of the upload.
   */
  setSent: (units: readonly Pick<UsageRow, 'id'>[], usageItemId: 0 | null, sending = 0): Steps => [
    {
      sql: 'UPDATE usage SET usageItemId = ?, sending = ? WHERE id = ? AND ifnull(usageItemId, 0) = 0',
      data: units,
      params: [usageItemId, sending],
      properties: ['id'],
    },
  ],

  /** Stores, before an upload, the values of all units that were entered or changed on this device. */
  keepSentValues: (userId: Id, caseId: Id): Steps => [
    {
      sql: `UPDATE usage SET ${keepSentValues} WHERE userId = ? AND caseId = ? AND committedToServer = 0`,
      values: [userId, caseId],
    },
  ],

  /** Restores the former `sentValues` after the server has refused an upload. */
  takeBackSentValues: (units: readonly Pick<UsageRow, 'id' | 'sentValues'>[]): Steps => [
    { sql: 'UPDATE usage SET sentValues = ? WHERE id = ?', data: units, properties: ['sentValues', 'id'] },
  ],

  replaceUnits: (units: readonly ReplacedUnit[]): Steps => [
    {
      sql: `UPDATE usage SET ${replacedColumns.map((column) => `${column} = ?`).join(', ')} WHERE id = ?`,
      data: units,
      properties: [...replacedColumns, 'id'],
    },
  ],

  /**
   * Replaces all accepted units with the server's current lines. Units that were entered or changed on this device are
   * kept. If the server also has such a unit, `changed` contains its merged values, and the server's line is dropped.
   */
  replaceCommitted: (
    userId: Id,
    caseId: Id,
    lines: readonly DownloadedUsage[],
    changed: readonly ReplacedUnit[],
  ): Steps => [
    {
      sql: 'DELETE FROM usage WHERE userId = ? AND caseId = ? AND committedToServer = 1',
      values: [userId, caseId],
    },
    ...saveMultiple(userId, caseId, lines, 1),
    ...changes.steps.replaceUnits(changed),
    { sql: removeDoubled, values: [userId, caseId] },
  ],

  updateInvalidCatalogFlag: (userId: Id, caseId: Id, catalogs: readonly string[]): Steps => [
    {
      sql: `
        UPDATE usage SET isInValid = 1
        WHERE userId = ? AND caseId = ? AND catalog IN (SELECT value FROM json_each(?))`,
      values: [userId, caseId, idList(catalogs)],
    },
  ],

  // A tag belongs to one physical item. So the next two operations change the unit in all cases of the user.

  updateCatalogByRFID: (userId: Id, rfid: string, catalog: string): Steps => [
    { sql: 'UPDATE usage SET catalog = ? WHERE userId = ? AND rfid = ?', values: [catalog, userId, rfid] },
  ],

  updateLotCodeByRFID: (userId: Id, rfid: string, lotCode: string): Steps => [
    { sql: 'UPDATE usage SET lotCode = ? WHERE userId = ? AND rfid = ?', values: [lotCode, userId, rfid] },
  ],
});

export const usage = {
  ...changes,
  ...usageReads,
};
