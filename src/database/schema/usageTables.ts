/** Tables for used units and their prices. `database/usage/usage.ts` explains the states of a unit. */

const unit = `id INTEGER PRIMARY KEY AUTOINCREMENT,
  userId INTEGER NOT NULL,
  caseId INTEGER NOT NULL,
  catalog TEXT COLLATE NOCASE,
  lotCode TEXT COLLATE NOCASE,
  kitItemId INTEGER,
  quantity INTEGER,
  inventoryLoc INTEGER,
  externalInventoryLoc INTEGER,
  replShipMethod INTEGER,
  shipTo INTEGER,
  notes TEXT,
  unitListPrice FLOAT,
  unitActualPrice TEXT,
  total FLOAT,
  priceException INTEGER,
  externalQuantity INTEGER,
  warehouseId INTEGER,
  externalWarehouseId INTEGER,
  committedToServer INTEGER,
  date TEXT,
  serverValues TEXT,
  sentValues TEXT,
  sending INTEGER DEFAULT 0 NOT NULL,
  isSaved BOOLEAN DEFAULT 1 NOT NULL,
  usageItemId INTEGER,
  currencyCode TEXT DEFAULT 'USD' NOT NULL,
  description TEXT,
  isInValid BOOLEAN DEFAULT 0 NOT NULL,
  rfid TEXT DEFAULT '' NOT NULL,
  usageTypeId INTEGER`;

/** A unit that was used in a case. */
export const usageTable = `CREATE TABLE IF NOT EXISTS usage (
  ${unit}
)`;
export const usageIndex = 'CREATE INDEX IF NOT EXISTS usageByCase ON usage (userId, caseId)';

/**
 * A copy of a unit, made when its case was opened. If the user leaves the case without saving, the unit is restored
 * from this copy. `unitId` is the id of the unit in `usage`.
 */
export const unchangedUsageTable = `CREATE TABLE IF NOT EXISTS unchangedUsage (
  ${unit},
  unitId INTEGER
)`;
export const unchangedUsageIndex =
  'CREATE INDEX IF NOT EXISTS unchangedUsageByCase ON unchangedUsage (userId, caseId)';

/** A unit that the user has removed, but that the server has or may have. */
export const removedUsageTable = `CREATE TABLE IF NOT EXISTS removedUsage (
  ${unit}
)`;

/** A unit that the user had recorded, changed or removed, but not saved, when the work in the case was interrupted. */
export const interruptedUsageTable = `CREATE TABLE IF NOT EXISTS interruptedUsage (
  userId INTEGER NOT NULL,
  caseId INTEGER NOT NULL,
  catalog TEXT,
  lotCode TEXT,
  change TEXT NOT NULL
)`;

/** The price of a used unit. */
export const caseItemPriceUsageTable = `CREATE TABLE IF NOT EXISTS caseItemPriceUsage (
  userId INTEGER NOT NULL,
  caseId INTEGER NOT NULL,
  caseUsageItemId INTEGER PRIMARY KEY NOT NULL,
  catalog TEXT,
  description TEXT,
  lotCode TEXT,
  price FLOAT,
  updatedPrice FLOAT,
  contractName TEXT,
  businessUnitId INTEGER,
  discrepancyCode INTEGER,
  priceLookedup FLOAT,
  capTypeId INTEGER,
  capItemType TEXT,
  capCaseUsageItemId TEXT DEFAULT '',
  priceLookupPrice FLOAT,
  showCasePricingType BOOLEAN NOT NULL,
  upChargeValue TEXT DEFAULT '',
  tierIndex TEXT DEFAULT '',
  tierIndexUI TEXT DEFAULT '',
  isPriceLookUp TEXT DEFAULT '',
  capItemTypeAndDescription TEXT DEFAULT ''
)`;
