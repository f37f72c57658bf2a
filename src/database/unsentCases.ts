/**
 * Defines which rows are unsent. Unsent rows must never be deleted, because the server does not have them.
 *
 * A case is unsent if its header has the mark "*", or if it has a local id. Then all rows of the case are unsent, in
 * every table. These rows are unsent even if their case was sent:
 *
 * - entries that the user has not saved, and notices that the user has not read
 * - photos that are not in the server's list yet
 * - preference cards and requests to a loaner bank that the server has not accepted
 * - counted units that the server has not accepted
 *
 * A statement that deletes many rows must add the condition of its table, for example `AND NOT (${unsent.usage})`.
 */
import type { CustomerTable } from './schema/tables.ts';

/** Local ids are from 1000 to 1999. */
export const borderId = 999;
export const upperBorderId = 2000;

const isLocal = (column: string) => `${column} > ${borderId} AND ${column} < ${upperBorderId}`;

const header = `noSave IS '*' OR ${isLocal('id')}`;

/** Returns the condition for rows of unsent cases. `column` contains the case's id. */
const ofCase = (column: string) =>
  `(${isLocal(column)}) OR (userId, ${column}) IN (SELECT userId, id FROM caseHeaders WHERE noSave IS '*')`;

const uncounted = 'ifnull(committedToServer, 0) <> 1';

/**
 * The tables with rows of cases, and their columns with the case's id. Functions that work on whole cases process the
 * tables in this order. `caseHeaders` must be last, because the mark in the header shows whether the rows in the other
 * tables are unsent.
 */
export const caseTables = {
  usage: 'caseId',
  unchangedUsage: 'caseId',
  removedUsage: 'caseId',
  interruptedUsage: 'caseId',
  caseEntries: 'caseId',
  waitingPhotos: 'caseId',
  unfinishedPages: 'caseId',
  unreadNotices: 'caseId',
  caseItemPriceUsage: 'caseId',
  caseInventoryItems: 'caseId',
  unsentFields: 'caseId',
  preferenceWishes: 'caseId',
  keptCases: 'caseId',
  loanerBankRequest: 'caseId',
  caseShippingInstructions: 'id',
  caseShipmentTracking: 'caseId',
  caseSignatures: 'caseId',
  caseNotes: 'caseId',
  casePhotoList: 'caseId',
  assignedKits: 'caseId',
  caseDetailFull: 'id',
  caseHeaders: 'id',
} as const satisfies Partial<Record<CustomerTable, 'id' | 'caseId'>>;

export type CaseTable = keyof typeof caseTables;

const ofCases = Object.fromEntries(
  Object.entries(caseTables).map(([table, column]) => [table, ofCase(column)]),
) as Record<CaseTable, string>;

/**
 * The conditions that decide whether a database contains unsent work. They select the unsent cases, and rows that can
 * be unsent even if no case is unsent. A database without any such row can be deleted.
 */
export const unsentByItself = {
  caseHeaders: header,
  caseEntries: 'true',
  waitingPhotos: 'true',
  unfinishedPages: 'true',
  unreadNotices: 'true',
  preferenceWishes: 'true',
  loanerBankRequest: 'id IS NULL',
  inventoryCount: uncounted,
  inventoryCountWarehouse: uncounted,
} as const satisfies Partial<Record<CustomerTable, string>>;

export const unsent = {
  ...ofCases,
  kitItems: `(userId, kitId) IN (SELECT userId, id FROM assignedKits WHERE ${ofCase('caseId')})`,
  casePhotoData: `(userId, photoID) IN (SELECT userId, photoID FROM casePhotoList WHERE ${ofCase('caseId')})`,
  inventoryCountBatch: `(userId, warehouseId) IN
    (SELECT userId, warehouseID FROM inventoryCountWarehouse WHERE ${uncounted})`,
  ...unsentByItself,
  loanerBankRequest: `${unsentByItself.loanerBankRequest} OR ${ofCases.loanerBankRequest}`,
} as const satisfies Partial<Record<CustomerTable, string>>;
