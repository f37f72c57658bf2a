/**
 * Tables for everything else that belongs to a case. Their keys contain the user, because two users of one device may
 * have the same case.
 */

/** The signatures on the usage of a case: those of the sales representative and of the hospital (`account`). */
export const caseSignaturesTable = `CREATE TABLE IF NOT EXISTS caseSignatures (
  userId INTEGER NOT NULL,
  caseId INTEGER NOT NULL,
  salesRepSignatureName TEXT,
  salesRepSignatureData TEXT,
  salesRepSignatureUrl TEXT,
  accountSignatureName TEXT,
  accountSignatureData TEXT,
  accountSignatureUrl TEXT,
  PRIMARY KEY (userId, caseId)
)`;

/** A kit that is assigned to a case. */
export const assignedKitsTable = `CREATE TABLE IF NOT EXISTS assignedKits (
  userId INTEGER NOT NULL,
  caseId INTEGER NOT NULL,
  id INTEGER NOT NULL,
  locationId INTEGER,
  name TEXT NOT NULL,
  statusId INTEGER,
  caseKitInstanceStatusId INTEGER,
  PRIMARY KEY (userId, caseId, id)
)`;

/** An item in an assigned kit. */
export const kitItemsTable = `CREATE TABLE IF NOT EXISTS kitItems (
  userId INTEGER NOT NULL,
  catNum TEXT,
  "desc" TEXT,
  id INTEGER NOT NULL,
  kitId INTEGER NOT NULL,
  listPrice FLOAT,
  lotCode TEXT,
  statusCode INTEGER,
  currencyCode TEXT DEFAULT 'USD',
  rfid TEXT,
  PRIMARY KEY (userId, id, kitId)
)`;
export const kitItemsIndex = 'CREATE INDEX IF NOT EXISTS kitItemsByKit ON kitItems (userId, kitId)';

/** A photo in the server's list of the photos of a case. */
export const casePhotoListTable = `CREATE TABLE IF NOT EXISTS casePhotoList (
  userId INTEGER NOT NULL,
  caseId INTEGER NOT NULL,
  category INTEGER NOT NULL,
  comments TEXT,
  data TEXT NOT NULL,
  imageSize INTEGER NOT NULL,
  parts TEXT,
  photoID INTEGER NOT NULL,
  side TEXT,
  view TEXT,
  PRIMARY KEY (userId, caseId, photoID)
)`;

export const casePhotoDataTable = `CREATE TABLE IF NOT EXISTS casePhotoData (
  userId INTEGER NOT NULL,
  photoID INTEGER NOT NULL,
  photoData TEXT,
  PRIMARY KEY (userId, photoID)
)`;

/**
 * A photo that was taken on this device and is not in the server's list yet. `others` lists the photos on the server
 * that are certainly not this photo.
 */
export const waitingPhotosTable = `CREATE TABLE IF NOT EXISTS waitingPhotos (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  userId INTEGER NOT NULL,
  caseId INTEGER NOT NULL,
  picture TEXT NOT NULL,
  thumbnail TEXT NOT NULL,
  size INTEGER NOT NULL,
  others TEXT,
  isSent BOOLEAN DEFAULT 0 NOT NULL,
  isDropped BOOLEAN DEFAULT 0 NOT NULL
)`;

/** An unsent change of a field. `known` lists the values that are expected on the server. */
export const unsentFieldsTable = `CREATE TABLE IF NOT EXISTS unsentFields (
  userId INTEGER NOT NULL,
  caseId INTEGER NOT NULL,
  field TEXT NOT NULL,
  known TEXT,
  PRIMARY KEY (userId, caseId, field)
)`;

/** What the user has entered in a case but not saved. `caseId` is 0 for a new case without an id. */
export const caseEntriesTable = `CREATE TABLE IF NOT EXISTS caseEntries (
  userId INTEGER NOT NULL,
  caseId INTEGER NOT NULL,
  entries TEXT NOT NULL,
  PRIMARY KEY (userId, caseId)
)`;

/** Describes what the user has entered, but not saved, on pages with their own save button. */
export const unfinishedPagesTable = `CREATE TABLE IF NOT EXISTS unfinishedPages (
  userId INTEGER PRIMARY KEY NOT NULL,
  caseId INTEGER,
  names TEXT NOT NULL,
  scans TEXT NOT NULL DEFAULT ''
)`;

/** A notice that the user has not read. `database/case/unreadNotices.ts` explains `place` and `isOfUnsent`. */
export const unreadNoticesTable = `CREATE TABLE IF NOT EXISTS unreadNotices (
  userId INTEGER NOT NULL,
  caseId INTEGER NOT NULL,
  place TEXT DEFAULT '' NOT NULL,
  number INTEGER,
  text TEXT NOT NULL,
  isOfUnsent BOOLEAN DEFAULT 0 NOT NULL
)`;

/** A case that the user keeps although the company has deleted it. */
export const keptCasesTable = `CREATE TABLE IF NOT EXISTS keptCases (
  userId INTEGER NOT NULL,
  caseId INTEGER NOT NULL,
  PRIMARY KEY (userId, caseId)
)`;

/** A preference card that the user wants to create from a case. The server creates the card after the case was sent. */
export const preferenceWishesTable = `CREATE TABLE IF NOT EXISTS preferenceWishes (
  userId INTEGER NOT NULL,
  caseId INTEGER NOT NULL,
  createPreference TEXT NOT NULL,
  newPreferenceName TEXT NOT NULL,
  isSent BOOLEAN DEFAULT 0 NOT NULL,
  PRIMARY KEY (userId, caseId)
)`;

/** A request to a loaner bank to lend kits for a case. */
export const loanerBankRequestTable = `CREATE TABLE IF NOT EXISTS loanerBankRequest (
  userId INTEGER NOT NULL,
  id INTEGER NULL,
  branchId INTEGER NOT NULL,
  caseId INTEGER NOT NULL,
  loanerBankId INTEGER NULL,
  shipToAddressId INTEGER NULL,
  attention TEXT NULL,
  arriveByDate TEXT NULL,
  shippingMethodId INTEGER NULL,
  caseStatusId INTEGER NULL,
  productSystemIds TEXT NULL,
  PRIMARY KEY (userId, caseId)
)`;

/** The shipping instructions that the user has entered for a case. */
export const caseShippingInstructionsTable = `CREATE TABLE IF NOT EXISTS caseShippingInstructions (
  userId INTEGER NOT NULL,
  id INTEGER NOT NULL,
  shipToAddressId INTEGER NULL,
  attention TEXT NULL,
  arriveByDate TEXT NULL,
  shippingMethodId INTEGER NULL,
  PRIMARY KEY (userId, id)
)`;

export const caseNotesTable = `CREATE TABLE IF NOT EXISTS caseNotes (
  userId INTEGER NOT NULL,
  noteId INTEGER NOT NULL,
  caseId INTEGER NOT NULL,
  changedBy TEXT,
  changedByDate TEXT,
  notes TEXT,
  PRIMARY KEY (userId, noteId)
)`;
export const caseNotesIndex = 'CREATE INDEX IF NOT EXISTS caseNotesByCase ON caseNotes (userId, caseId)';

/** A shipment of kits for a case. */
export const caseShipmentTrackingTable = `CREATE TABLE IF NOT EXISTS caseShipmentTracking (
  userId INTEGER NOT NULL,
  caseId INTEGER NOT NULL,
  shipmentId INTEGER NOT NULL,
  shipmentCarrierId INTEGER,
  shipmentStatus TEXT,
  kitsShipped TEXT,
  trackingURL TEXT,
  trackingNumber TEXT,
  country TEXT,
  PRIMARY KEY (userId, shipmentId)
)`;
export const caseShipmentTrackingIndex =
  'CREATE INDEX IF NOT EXISTS caseShipmentTrackingByCase ON caseShipmentTracking (userId, caseId)';

/** An item that was requested for a case. */
export const caseInventoryItemsTable = `CREATE TABLE IF NOT EXISTS caseInventoryItems (
  userId INTEGER NOT NULL,
  caseId INTEGER NOT NULL,
  inventoryItemId INTEGER NOT NULL,
  catNum TEXT NOT NULL,
  qty INTEGER NOT NULL,
  description TEXT NULL,
  businessUnitId INTEGER NULL,
  PRIMARY KEY (userId, caseId, inventoryItemId)
)`;
