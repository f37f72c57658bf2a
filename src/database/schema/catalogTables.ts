/** Tables for the catalog, and for the stock of each location. */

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

/** Contains all columns that a search in the catalog reads, and is sorted in the order in which the items are shown. */
export const inventoryItemIndex = `CREATE INDEX IF NOT EXISTS inventoryItemSearch
  ON inventoryItem (userId, catNum, description, capItem)`;

/** A GTIN and the catalog item that it identifies. */
export const gtinToInventoryItemTable = `CREATE TABLE IF NOT EXISTS gtinToInventoryItem (
  userId INTEGER NOT NULL,
  gtin TEXT NOT NULL,
  inventoryItemId INTEGER NOT NULL,
  FOREIGN KEY (inventoryItemId) REFERENCES inventoryItem (id)
)`;

/** Makes the search for a GTIN fast, because the user waits for the result after each scan. */
export const gtinToInventoryItemIndex =
  'CREATE INDEX IF NOT EXISTS gtinToInventoryItemByGtin ON gtinToInventoryItem (userId, gtin)';

/** Equal pieces in the stock of a location: `qty` pieces with the same item, lot, kit and tag. */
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
 * The progress of a list that is downloaded in batches: see `renewedList.ts`. `list` is the name of the list's table.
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
