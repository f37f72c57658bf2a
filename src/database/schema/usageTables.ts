/** Used units and their prices. `committedToServer` is 0 until the server has accepted the unit, then 1. */

/** A used unit and its saved copy begin with the same columns. */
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
  sending INTEGER DEFAULT 0 NOT NULL`;

/** One used unit recorded against a case. */
export const usageTable = `CREATE TABLE IF NOT EXISTS usage (
  ${unit},
  usageItemId INTEGER,
  sentValues TEXT,
  currencyCode TEXT DEFAULT 'USD' NOT NULL,
  description TEXT,
  isInValid BOOLEAN DEFAULT 0 NOT NULL,
  rfid TEXT DEFAULT '' NOT NULL,
  usageTypeId INTEGER
)`;
export const usageIndex = 'CREATE INDEX IF NOT EXISTS usageByCase ON usage (userId, caseId)';

/** The saved copy of a usage row, kept for reverting a case's usage. `unitId` is the id of that row. */
export const unchangedUsageTable = `CREATE TABLE IF NOT EXISTS unchangedUsage (
  ${unit},
  usageItemId INTEGER,
  currencyCode TEXT DEFAULT 'USD' NOT NULL,
  description TEXT,
  isInValid BOOLEAN DEFAULT 0 NOT NULL,
  rfid TEXT,
  usageTypeId INTEGER,
  unitId INTEGER
)`;
export const unchangedUsageIndex =
  'CREATE INDEX IF NOT EXISTS unchangedUsageByCase ON unchangedUsage (userId, caseId)';

/** A unit that the user has removed, while the server has it or may have it. */
export const removedUsageTable = `CREATE TABLE IF NOT EXISTS removedUsage (
  ${unit},
  usageItemId INTEGER,
  sentValues TEXT,
  currencyCode TEXT DEFAULT 'USD' NOT NULL,
  description TEXT,
  isInValid BOOLEAN DEFAULT 0 NOT NULL,
  rfid TEXT DEFAULT '' NOT NULL,
  usageTypeId INTEGER,
  isStored BOOLEAN DEFAULT 0 NOT NULL
)`;

/** A removal or a change of a used unit that its user has not saved. `wish` holds the changed columns, or nothing. */
export const heldUsageTable = `CREATE TABLE IF NOT EXISTS heldUsage (
  userId INTEGER NOT NULL,
  caseId INTEGER NOT NULL,
  catalog TEXT NOT NULL,
  lotCode TEXT,
  rfid TEXT,
  usageItemId INTEGER,
  chosen TEXT DEFAULT '{}' NOT NULL,
  wish TEXT
)`;

/** The price line of one used unit of a case. */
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
