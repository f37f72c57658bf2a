/**
 * What was used in the surgery of each case, one row for each unit. A unit goes through these states:
 *
 * | state    | what has happened                                            | its columns                              |
 * | -------- | ------------------------------------------------------------ | ---------------------------------------- |
 * | entered  | scanned or picked; leaving the case without saving drops it  | `isSaved` 0                              |
 * | saved    | the case was saved, or the work in it interrupted            | `isSaved` 1, `usageItemId` null          |
 * | sent     | it went out, and there was no answer: the server may have it | `usageItemId` 0, `sending`, `sentValues` |
 * | accepted | the server has it, and tells its id with the next download   | `committedToServer` 1, `usageItemId`     |
 *
 * Whoever changes an accepted unit sets `committedToServer` to 0, and `serverValues` keeps what the server has. Whoever
 * removes a unit that the server has, or may have, leaves it in `removedUsage` until the server has accepted that.
 *
 * Meanwhile a colleague may change the usage on the server. `synchronization/usage/usagePlan.ts` says what becomes of both:
 * `unitLines.ts` there finds the server's line of a unit, `unansweredUsage.ts` that of one that was sent and not answered,
 * `usedTwice.ts` what two have recorded.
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

/** A unit recorded on the device. */
export interface NewUsage extends WrittenColumns {
  readonly userId: Id;
  readonly caseId: Id;
  readonly committedToServer: 0 | 1;
  readonly currencyCode: string;
  readonly rfid: string;
}

/** A usage line as the server sends it. */
export interface DownloadedUsage extends WrittenColumns {
  /** The server's. */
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
  /** The unit's row. */
  readonly id: number;
  /** Empty for a unit that is from no kit after all. */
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

/** A unit with all that it is to be from now on. */
export type ReplacedUnit = Readonly<Record<(typeof replacedColumns)[number], SqlValue>> & {
  readonly id: number;
};

/** What was agreed for one unit. */
interface PricedUnit {
  readonly id: number;
  /** With two decimals: units of one price stand in one line. */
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

/** A unit that is not there any more has no user, which the table refuses: then none is priced. */
const price = `
  INSERT INTO usage (id, userId, caseId, unitActualPrice, notes, priceException, date)
  VALUES (?1, (SELECT userId FROM usage WHERE id = ?1), 0, ?2, ?3, ?4, ?5)
  ON CONFLICT (id) DO UPDATE SET
    unitActualPrice = excluded.unitActualPrice, notes = excluded.notes, priceException = excluded.priceException,
    date = excluded.date, committedToServer = 0, ${keepServerValues}`;

/** Adds lines of the server; whoever replaces a case's usage removes the old in the same transaction. */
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
    // Further digits put those of one moment in their order too.
    const timeOf = (_: unknown, index: number) => `${time}${String(index).padStart(6, '0')}`;
    return [{ sql: insert, data: units, properties: insertedColumns, customParams: [timeOf] }];
  },

  /** Leaves all else in the units as it is. */
  linkToKits: (links: readonly KitLink[]): Steps => [
    {
      sql: `
        UPDATE usage SET kitItemId = ?1, usageTypeId = ?1 <> '', externalInventoryLoc = iif(?1 = '', inventoryLoc, 0)
        WHERE id = ?2`,
      data: links,
      properties: ['kitItemId', 'id'],
    },
  ],

  /** Row ids as one id, a text of ids joined by ",", or a list. So in `updateUsage`. */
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

  /** Rejects when one of the units is gone. */
  updatePricingUsageItems: (units: readonly PricedUnit[]): Steps => [
    {
      sql: price,
      data: units,
      properties: ['id', 'unitSellingPrice', 'notes', 'discrepancyCode'],
      customParams: [writeTime()],
    },
  ],

  /** As the server has them by now, in units that were not changed here. */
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

  /** The server has accepted them. */
  commit: (units: readonly Pick<UsageRow, 'id'>[]): Steps => [
    {
      sql: 'UPDATE usage SET committedToServer = 1, serverValues = NULL, sentValues = NULL WHERE id = ?',
      data: units,
      properties: ['id'],
    },
  ],

  /** Units that the server has accepted just now, and of which only the price is still to be sent. */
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
   * Before an upload: from now on the server may have these units, under ids that nobody has told this device. With
   * null it has refused them.
   */
  setSent: (units: readonly Pick<UsageRow, 'id'>[], usageItemId: 0 | null, sending = 0): Steps => [
    {
      sql: 'UPDATE usage SET usageItemId = ?, sending = ? WHERE id = ? AND ifnull(usageItemId, 0) = 0',
      data: units,
      params: [usageItemId, sending],
      properties: ['id'],
    },
  ],

  /** Before an upload, of units that were entered or changed here. */
  keepSentValues: (userId: Id, caseId: Id): Steps => [
    {
      sql: `UPDATE usage SET ${keepSentValues} WHERE userId = ? AND caseId = ? AND committedToServer = 0`,
      values: [userId, caseId],
    },
  ],

  /** The server has taken none of the upload: only earlier ones may have arrived. */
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
   * For the lines of a server that has others than this device had thought. Those that were entered or changed here
   * stay. `changed`: those of them that the server has, as they are to be now, in the place of its lines.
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

  /** Marks units whose catalog numbers the server does not know. */
  updateInvalidCatalogFlag: (userId: Id, caseId: Id, catalogs: readonly string[]): Steps => [
    {
      sql: `
        UPDATE usage SET isInValid = 1
        WHERE userId = ? AND caseId = ? AND catalog IN (SELECT value FROM json_each(?))`,
      values: [userId, caseId, idList(catalogs)],
    },
  ],

  // A tag is one physical item, so what the server says of it holds in every case of the user.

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
