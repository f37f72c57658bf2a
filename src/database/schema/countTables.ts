/** Inventory counts. `committedToServer` is 0 for a unit not yet sent, 1 accepted, 2 refused. `wasSent` is 1 once the server may have it. */

/** One scanned unit of a hospital inventory count. */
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

/** One scanned unit of a warehouse count. */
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
 * The batch, notes and signatures of a warehouse count. The server knows a count by the row's id, so none is given twice.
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
