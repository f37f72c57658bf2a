/** The catalog, and the stock of each location. */

/** A catalog item. */
export const inventoryItemTable = `CREATE TABLE IF NOT EXISTS inventoryItem (
  userId INTEGER NOT NULL,
  id INTEGER NOT NULL,
  catNum TEXT NOT NULL,
  unitListPrice FLOAT NOT NULL,
  ptype TEXT NULL,
  ptypedesc TEXT NULL,
  mkdiv TEXT NULL,
  mkdivdesc TEXT NULL,
  description TEXT NULL,
  currencyCode TEXT DEFAULT 'USD' NOT NULL,
  capItem BOOLEAN NOT NULL,
  businessUnitId INTEGER NULL,
  PRIMARY KEY (userId, id)
)`;

/** Holds all that a search of the catalog looks at, in the order in which the pages are shown. */
export const inventoryItemIndex = `CREATE INDEX IF NOT EXISTS inventoryItemSearch
  ON inventoryItem (userId, catNum, description, capItem)`;

/** A GTIN that names a catalog item. */
export const gtinToInventoryItemTable = `CREATE TABLE IF NOT EXISTS gtinToInventoryItem (
  userId INTEGER NOT NULL,
  gtin TEXT NOT NULL,
  inventoryItemId INTEGER NOT NULL,
  FOREIGN KEY (inventoryItemId) REFERENCES inventoryItem (id)
)`;

/** A scan waits for its item. */
export const gtinToInventoryItemIndex =
  'CREATE INDEX IF NOT EXISTS gtinToInventoryItemByGtin ON gtinToInventoryItem (userId, gtin)';

/** One stock line of a warehouse or location. */
export const warehouseInventoryTable = `CREATE TABLE IF NOT EXISTS warehouseInventory (
  userId INTEGER NOT NULL,
  warehouseId INTEGER NOT NULL,
  catNum TEXT NOT NULL,
  lotCode TEXT,
  description TEXT,
  listPrice TEXT,
  currencyCode TEXT DEFAULT 'USD' NOT NULL,
  kitName TEXT,
  qty INTEGER NOT NULL,
  rfid TEXT DEFAULT '',
  businessUnitId INTEGER NULL,
  PRIMARY KEY (userId, warehouseId, catNum, lotCode, kitName, rfid)
)`;

/**
 * How far the download of a long list has come; `list` is its table. Made by the first one, since nobody else has a use
 * for it.
 */
export const unfinishedListsTable = `CREATE TABLE IF NOT EXISTS unfinishedLists (
  userId INTEGER NOT NULL,
  list TEXT NOT NULL,
  total TEXT,
  begun INTEGER NOT NULL,
  lastOldRow INTEGER NOT NULL,
  batchDue INTEGER NOT NULL,
  PRIMARY KEY (userId, list)
)`;
