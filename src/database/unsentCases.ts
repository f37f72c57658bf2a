/**
 * What must never be deleted while the server does not have it. A case is unsent while its header carries "*", or
 * its id is one of the device's own; then everything that hangs on the case is unsent too. So are counted units
 * that the server has not accepted, all that a user has entered and not saved, photos that wait, messages that he has not
 * read, every preference card that is still to be made and every request that the loaner bank does not have, also of a
 * case that was sent.
 * Whoever deletes rows in bulk adds the table's condition:
 * `AND NOT (${unsent.usage})`.
 */
import type { CustomerTable } from './schema/tables.ts';

/** Ids strictly between these belong to cases made on the device. */
export const borderId = 999;
export const upperBorderId = 2000;

const isLocal = (column: string) => `${column} > ${borderId} AND ${column} < ${upperBorderId}`;

const header = `noSave IS '*' OR ${isLocal('id')}`;

/** `column` holds the case's id. */
const ofCase = (column: string) =>
  `(${isLocal(column)}) OR (userId, ${column}) IN (SELECT userId, id FROM caseHeaders WHERE noSave IS '*')`;

const uncounted = 'ifnull(committedToServer, 0) <> 1';

/**
 * The tables in which a case has rows, with the column that holds its id. Whatever concerns whole cases goes by this
 * list, in this order: the headers come last, since by them unsent work is known.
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

/** Each of these rows is unsent work by itself. A database without any can go. */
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
