/**
 * Tables for the lists that the server sends, for example hospitals and physicians.
 *
 * A column with ids contains a text with "," between the ids, even if the column is declared as INTEGER. Tables without
 * a key accept the same row twice, so a user's list must always be replaced as a whole. Each user of a shared phone has
 * separate rows, so that a download never deletes rows that another user needs off line.
 */

/** A procedure (type of surgery) that a branch offers. */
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

/** A sales representative of a branch. The columns with ids say what can be chosen for the representative's cases. */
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

/** A person who can take the place of a sales representative at a surgery. */
export const coverageRepsTable = `CREATE TABLE IF NOT EXISTS coverageReps (
  userId INTEGER NOT NULL,
  coverageRepId INTEGER NOT NULL,
  salesRepId INTEGER NOT NULL,
  coverageRepName TEXT NOT NULL,
  branchId INTEGER NOT NULL
)`;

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

/** An address to which used items are replenished (`replTo`) or to which kits are shipped (`shipTo`). */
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

export const productSystemsTable = `CREATE TABLE IF NOT EXISTS productSystems (
  userId INTEGER NOT NULL,
  description TEXT,
  id INTEGER NOT NULL,
  branchId INTEGER NOT NULL,
  name TEXT NOT NULL,
  PRIMARY KEY (id, branchId, userId)
)`;

export const prodSystemCatsTable = `CREATE TABLE IF NOT EXISTS prodSystemCats (
  userId INTEGER NOT NULL,
  id INTEGER NOT NULL,
  branchId INTEGER NOT NULL,
  name TEXT NOT NULL,
  productSystemIDs TEXT,
  sequence TEXT
)`;

/** A warehouse or another stock location. */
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

/** Each row names a field that the user is not allowed to change in existing cases. */
export const userPreferencesTable = `CREATE TABLE IF NOT EXISTS userPreferences (
  userId INTEGER NOT NULL,
  id INTEGER NOT NULL,
  name TEXT NOT NULL,
  PRIMARY KEY (userId, id)
)`;
