/**
 * Tables for inventory counts. `committedToServer` is 0 until the server has answered, then 1 for an accepted unit and
 * 2 for a refused one. `wasSent` is 1 if the unit was sent, even if no answer arrived.
 */

/** A unit that was scanned in an inventory count at a hospital. */
export const inventoryCountTable = `CREATE TABLE IF NOT EXISTS inventoryCount (
  userId INTEGER NOT NULL,
  hospitalID INTEGER NOT NULL,
  placeName TEXT,
  catalog TEXT,
  lotCode TEXT,
  committedToServer BOOLEAN,
  wasSent BOOLEAN DEFAULT 0 NOT NULL,
  date TEXT
)`;

/** A unit that was scanned in a count of a warehouse. */
export const inventoryCountWarehouseTable = `CREATE TABLE IF NOT EXISTS inventoryCountWarehouse (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  userId INTEGER NOT NULL,
  warehouseID INTEGER NOT NULL,
  placeName TEXT,
  articleNumber TEXT,
  catalog TEXT,
  lotCode TEXT,
  expirationDate TEXT,
  sessionId TEXT,
  committedToServer BOOLEAN,
  wasSent BOOLEAN DEFAULT 0 NOT NULL,
  addedDate TEXT,
  itemUniqueId TEXT
)`;

/**
 * The batch, notes and signatures of a warehouse count. The server identifies a count by the row's id, so AUTOINCREMENT
 * is needed: no id is ever used for two counts.
 */
export const inventoryCountBatchTable = `CREATE TABLE IF NOT EXISTS inventoryCountBatch (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  userId INTEGER NOT NULL,
  warehouseId INTEGER NOT NULL,
  batchId INTEGER,
  notes TEXT,
  accountSignature TEXT,
  accountSignatureName TEXT,
  accountSignatureSynced BOOLEAN,
  accountSignatureDate DATE,
  accountSignatureUrl TEXT,
  salesRepSignature TEXT,
  salesRepSignatureName TEXT,
  salesRepSignatureSynced BOOLEAN,
  salesRepSignatureDate DATE,
  salesRepSignatureUrl TEXT,
  handheldBatchId TEXT,
  UNIQUE (userId, warehouseId)
)`;
