/**
 * The lists that the server sends and the screens pick from. A column of ids holds them joined by ",",
 * whatever type it declares. A table without a key accepts a row twice, so a user's rows are replaced whole. Colleagues
 * who share a phone have each their own rows: one's download takes nothing from the other, who may be off line.
 */

/** A procedure (surgery type) offered in a branch. */
export const proceduresTable = `CREATE TABLE IF NOT EXISTS procedures (
  userId INTEGER NOT NULL,
  active INTEGER NOT NULL,
  id INTEGER NOT NULL,
  name TEXT,
  productSystemCategoryIDs INTEGER,
  branchId INTEGER,
  salesRepId INTEGER,
  isMobileAvailabilityCheckAllowed TEXT
)`;

/** A sales representative of a branch with the ids of what they may choose for a case. */
export const salesRepsTable = `CREATE TABLE IF NOT EXISTS salesReps (
  userId INTEGER NOT NULL,
  branchId INTEGER NOT NULL,
  salesRepID INTEGER NOT NULL,
  originalSalesRepID INTEGER NOT NULL,
  salesRepName TEXT NOT NULL,
  warehouseId INT NOT NULL,
  hospitalIds TEXT,
  physicianIds TEXT,
  procedureIds TEXT,
  productSystemIds TEXT,
  PRIMARY KEY (userId, salesRepID, branchId)
)`;

/** A coverage representative of a sales representative. */
export const coverageRepsTable = `CREATE TABLE IF NOT EXISTS coverageReps (
  userId INTEGER NOT NULL,
  coverageRepId INTEGER NOT NULL,
  salesRepId INTEGER NOT NULL,
  coverageRepName TEXT NOT NULL,
  branchId INTEGER NOT NULL
)`;

/** A physician of a branch. */
export const physiciansTable = `CREATE TABLE IF NOT EXISTS physicians (
  userId INTEGER NOT NULL,
  fullName TEXT NOT NULL,
  id INTEGER NOT NULL,
  crossPhysicianId TEXT NOT NULL,
  nationalProviderId TEXT,
  physicianPrefs TEXT,
  inventoryItems TEXT,
  branchId INTEGER NOT NULL,
  preferenceName TEXT,
  physicianPreferenceId INTEGER
)`;

/** One preference card of a physician. */
export const physiciansPreferenceTable = `CREATE TABLE IF NOT EXISTS physiciansPreference (
  userId INTEGER NOT NULL,
  fullName TEXT NOT NULL,
  id INTEGER NOT NULL,
  crossPhysicianId TEXT NOT NULL,
  procedureId INTEGER,
  hospitalId INTEGER,
  note TEXT,
  productSystemId TEXT,
  inventoryItems TEXT,
  branchId TEXT NOT NULL,
  preferenceName TEXT,
  physicianPreferenceId INTEGER,
  PRIMARY KEY (userId, id, physicianPreferenceId, procedureId, hospitalId, branchId)
)`;

/** A hospital of a branch. */
export const hospitalsTable = `CREATE TABLE IF NOT EXISTS hospitals (
  userId INTEGER NOT NULL,
  id INTEGER NOT NULL,
  name TEXT NOT NULL,
  warehouseId INTEGER,
  billToNumber TEXT,
  replAddresses INTEGER,
  shipAddresses INTEGER,
  currencyCode TEXT DEFAULT 'USD',
  branchId INTEGER NOT NULL,
  branchName TEXT NOT NULL,
  PRIMARY KEY (userId, id, branchId)
)`;

/** A ship-to or replenish-to address. */
export const addressesTable = `CREATE TABLE IF NOT EXISTS addresses (
  userId INTEGER NOT NULL,
  id INTEGER NOT NULL,
  name TEXT NOT NULL,
  replName TEXT,
  replTo INTEGER,
  shipName TEXT,
  shipTo INTEGER,
  branchId INTEGER,
  salesRepId INTEGER,
  PRIMARY KEY (userId, id, branchId, salesRepId)
)`;

/** A product system of a branch. */
export const productSystemsTable = `CREATE TABLE IF NOT EXISTS productSystems (
  userId INTEGER NOT NULL,
  description TEXT,
  id INTEGER NOT NULL,
  branchId INTEGER NOT NULL,
  name TEXT NOT NULL,
  PRIMARY KEY (id, branchId, userId)
)`;

/** A product-system category with its product systems. */
export const prodSystemCatsTable = `CREATE TABLE IF NOT EXISTS prodSystemCats (
  userId INTEGER NOT NULL,
  id INTEGER NOT NULL,
  branchId INTEGER NOT NULL,
  name TEXT NOT NULL,
  productSystemIDs TEXT,
  sequence TEXT
)`;

/** A warehouse or stock location. */
export const warehousesTable = `CREATE TABLE IF NOT EXISTS warehouses (
  userId INTEGER NOT NULL,
  id INTEGER NOT NULL,
  name TEXT,
  subInventoryLocationNum TEXT,
  replAddresses TEXT,
  shipAddresses TEXT,
  inventoryDate TEXT,
  includeInAudit INTEGER NOT NULL,
  warehouseTypeId INTEGER NOT NULL,
  branchId INTEGER NOT NULL,
  branchName TEXT NOT NULL,
  salesRepId INTEGER,
  PRIMARY KEY (userId, id, branchId, salesRepId, replAddresses, shipAddresses)
)`;

/** One case-edit permission of the user. */
export const userPreferencesTable = `CREATE TABLE IF NOT EXISTS userPreferences (
  userId INTEGER NOT NULL,
  id INTEGER NOT NULL,
  name TEXT NOT NULL,
  PRIMARY KEY (userId, id)
)`;
