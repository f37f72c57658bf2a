/**
 * All tables of a customer's database, in the order in which they are created. Each row contains the id of the user who
 * downloaded or created the row.
 *
 * After an update of the app, all tables are created again, and only the unsent rows are copied. So a new column needs
 * a default, or must allow NULL. If the rows of a new table belong to cases, or wait to be sent, also add the table to
 * `database/unsentCases.ts`.
 */
import type { Statement } from '../commands.ts';
import {
  assignedKitsTable,
  caseEntriesTable,
  caseInventoryItemsTable,
  caseNotesIndex,
  caseNotesTable,
  casePhotoDataTable,
  casePhotoListTable,
  caseShipmentTrackingIndex,
  caseShipmentTrackingTable,
  caseShippingInstructionsTable,
  caseSignaturesTable,
  keptCasesTable,
  kitItemsIndex,
  kitItemsTable,
  loanerBankRequestTable,
  preferenceWishesTable,
  unfinishedPagesTable,
  unreadNoticesTable,
  unsentFieldsTable,
  waitingPhotosTable,
} from './caseCompanionTables.ts';
import { caseDetailFullIndex, caseDetailFullTable, caseHeadersTable } from './caseTables.ts';
import {
  gtinToInventoryItemIndex,
  gtinToInventoryItemTable,
  inventoryItemIndex,
  inventoryItemTable,
  unfinishedListsTable,
  warehouseInventoryTable,
} from './catalogTables.ts';
import {
  caseCancelCodesTable,
  caseShipmentStatusCodesTable,
  caseStatusCodesTable,
  kitStatusCodesTable,
  loanerBankShippingMethodsTable,
  manufRevisedChoisesTable,
  priceExceptionCodesTable,
  replenShippingMethodsTable,
  shippingMethodsTable,
} from './codeTables.ts';
import {
  inventoryCountBatchTable,
  inventoryCountTable,
  inventoryCountWarehouseTable,
} from './countTables.ts';
import {
  addressesTable,
  coverageRepsTable,
  hospitalsTable,
  physiciansPreferenceTable,
  physiciansTable,
  proceduresTable,
  prodSystemCatsTable,
  productSystemsTable,
  salesRepsTable,
  userPreferencesTable,
  warehousesTable,
} from './referenceTables.ts';
import { businessSettingsTable, settingsTable } from './settingsTables.ts';
import {
  caseViewSortTable,
  downloadStatusTable,
  errorTable,
  historyLoginTable,
  loadedDaysTable,
  loginTable,
  userVersionTable,
} from './signInTables.ts';
import {
  caseItemPriceUsageTable,
  interruptedUsageTable,
  removedUsageTable,
  unchangedUsageIndex,
  unchangedUsageTable,
  usageIndex,
  usageTable,
} from './usageTables.ts';

export const customerTables = {
  login: loginTable,
  historyLogin: historyLoginTable,
  procedures: proceduresTable,
  salesReps: salesRepsTable,
  physicians: physiciansTable,
  physiciansPreference: physiciansPreferenceTable,
  hospitals: hospitalsTable,
  addresses: addressesTable,
  productSystems: productSystemsTable,
  prodSystemCats: prodSystemCatsTable,
  warehouses: warehousesTable,
  caseStatusCodes: caseStatusCodesTable,
  caseCancelCodes: caseCancelCodesTable,
  kitStatusCodes: kitStatusCodesTable,
  priceExceptionCodes: priceExceptionCodesTable,
  caseViewSort: caseViewSortTable,
  caseHeaders: caseHeadersTable,
  caseDetailFull: caseDetailFullTable,
  caseSignatures: caseSignaturesTable,
  assignedKits: assignedKitsTable,
  casePhotoList: casePhotoListTable,
  casePhotoData: casePhotoDataTable,
  kitItems: kitItemsTable,
  inventoryCount: inventoryCountTable,
  usage: usageTable,
  unchangedUsage: unchangedUsageTable,
  settings: settingsTable,
  manufRevisedChoises: manufRevisedChoisesTable,
  loanerBankRequest: loanerBankRequestTable,
  replenShippingMethods: replenShippingMethodsTable,
  shippingMethods: shippingMethodsTable,
  loanerBankShippingMethods: loanerBankShippingMethodsTable,
  inventoryItem: inventoryItemTable,
  gtinToInventoryItem: gtinToInventoryItemTable,
  error: errorTable,
  userPreferences: userPreferencesTable,
  warehouseInventory: warehouseInventoryTable,
  userVersion: userVersionTable,
  caseShippingInstructions: caseShippingInstructionsTable,
  downloadStatus: downloadStatusTable,
  coverageReps: coverageRepsTable,
  inventoryCountBatch: inventoryCountBatchTable,
  inventoryCountWarehouse: inventoryCountWarehouseTable,
  caseNotes: caseNotesTable,
  caseShipmentTracking: caseShipmentTrackingTable,
  caseItemPriceUsage: caseItemPriceUsageTable,
  businessSettings: businessSettingsTable,
  caseInventoryItems: caseInventoryItemsTable,
  unsentFields: unsentFieldsTable,
  preferenceWishes: preferenceWishesTable,
  keptCases: keptCasesTable,
  waitingPhotos: waitingPhotosTable,
  caseEntries: caseEntriesTable,
  unfinishedPages: unfinishedPagesTable,
  unreadNotices: unreadNoticesTable,
  removedUsage: removedUsageTable,
  interruptedUsage: interruptedUsageTable,
  loadedDays: loadedDaysTable,
  caseShipmentStatusCodes: caseShipmentStatusCodesTable,
} as const;

export type CustomerTable = keyof typeof customerTables;

export const customerTableNames = Object.keys(customerTables) as CustomerTable[];

export function columnNames(table: CustomerTable): string[] {
  return [...customerTables[table].matchAll(/^ {2}"?(\w+)"? (?!KEY)/gm)].map(([, name = '']) => name);
}

/** Indexes for queries that a screen waits for. Each index is created together with its table. */
const indexes: Partial<Record<CustomerTable, readonly string[]>> = {
  inventoryItem: [inventoryItemIndex],
  gtinToInventoryItem: [gtinToInventoryItemIndex],
  caseDetailFull: [caseDetailFullIndex],
  kitItems: [kitItemsIndex],
  caseNotes: [caseNotesIndex],
  caseShipmentTracking: [caseShipmentTrackingIndex],
  usage: [usageIndex],
  unchangedUsage: [unchangedUsageIndex],
};

export function createTable(table: CustomerTable): Statement[] {
  return [customerTables[table], ...(indexes[table] ?? [])].map((sql) => ({ sql }));
}

/** The SQL of all tables and indexes that a customer's database can contain. */
export const definitions = [
  ...customerTableNames.flatMap(createTable).map(({ sql }) => sql),
  unfinishedListsTable,
];
