/** Stores cases for the tests of the local tables. Users 7 and 8 share the device. */
import { packDate } from '../../src/core/dates.ts';
import { caseDetailFull } from '../../src/database/case/caseDetailFull.ts';
import { caseHeaders } from '../../src/database/case/caseHeaders.ts';
import { executeNonQuery, executeReader, executeTransaction } from '../../src/database/commands.ts';
import { createCustomer } from '../../src/database/customerDatabase.ts';
import { customerTableNames } from '../../src/database/schema/tables.ts';
import { type NewUsage, usage } from '../../src/database/usage/usage.ts';

/** A used unit that the server does not have. */
export const unit: NewUsage = {
  userId: 7,
  caseId: 5001,
  catalog: 'AB-1',
  lotCode: 'L1',
  kitItemId: '',
  quantity: 1,
  inventoryLoc: 1,
  externalInventoryLoc: 1,
  shipTo: 2,
  unitListPrice: 12.5,
  unitActualPrice: '0.00',
  priceException: '',
  total: null,
  notes: '',
  externalQuantity: 1,
  warehouseId: null,
  externalWarehouseId: null,
  replShipMethod: 0,
  currencyCode: 'USD',
  description: 'Screw',
  rfid: '',
  usageTypeId: 0,
  committedToServer: 0,
};

export async function emptyTables(): Promise<void> {
  await createCustomer('north');
  await executeTransaction(
    'customer',
    customerTableNames.map((table) => ({ sql: `DELETE FROM ${table}` })),
  );
}

/** Stores a case with header and full row. */
export async function addCase(userId: number, id: number, values: Record<string, unknown> = {}) {
  const procDateTime = packDate('2030-03-05 08:00');
  const record = { id, branchId: 1, procDateTime, isConfirmed: 1, noSave: '', ...values };
  await caseHeaders.insert(userId, record);
  await caseDetailFull.insert(userId, record);
}

/** Makes a case look as if only its header was downloaded. */
export async function removeFullRow(userId: number, caseId: number) {
  await executeNonQuery('customer', 'DELETE FROM caseDetailFull WHERE userId = ? AND id = ?', [
    userId,
    caseId,
  ]);
}

/** Returns the id of the new row. */
export async function addUnit(values: Partial<NewUsage> = {}) {
  await usage.insertMultiple([{ ...unit, ...values }]);
  return (await column('SELECT max(id) FROM usage'))[0] as number;
}

/** Returns the first column of the result. */
export async function column(sql: string, ...values: (string | number)[]) {
  return (await executeReader('customer', sql, values)).map((row) => Object.values(row)[0]);
}
