/** Tables for inventory counts. `counts/countTable.ts` explains `committedToServer` and `wasSent`. */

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
 * The batch, notes and signatures of a warehouse count. The server identifies a count by the id of this row.
 * AUTOINCREMENT makes sure that an id is never used again for another count.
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
