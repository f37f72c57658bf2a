/** Tables for the sign-ins, the downloads and the choices of each user. */

export const loginTable = `CREATE TABLE IF NOT EXISTS login (
  customer TEXT NOT NULL,
  userId INTEGER NOT NULL,
  sessionId TEXT NOT NULL,
  parameters TEXT NOT NULL,
  build INTEGER,
  firstName TEXT,
  lastName TEXT,
  fullName TEXT,
  required TEXT,
  roles TEXT,
  salesRepIds TEXT,
  caseIdentifierEnabled INTEGER NULL,
  timeZone TEXT,
  blankWarehouseAddressId TEXT,
  country TEXT,
  language TEXT,
  variant TEXT,
  localizationURL TEXT,
  passwordLastSet TEXT,
  PRIMARY KEY (customer, userId)
)`;

/** An online sign-in of the user who last used the device. */
export const historyLoginTable = `CREATE TABLE IF NOT EXISTS historyLogin (
  userId INTEGER NOT NULL,
  sessionId TEXT NOT NULL,
  date TEXT
)`;

/** The app version with which the user has downloaded all lists. */
export const userVersionTable = `CREATE TABLE IF NOT EXISTS userVersion (
  userId INTEGER NOT NULL,
  version TEXT NOT NULL,
  PRIMARY KEY (userId)
)`;

/** `unfinished` is 1 if the user's download was interrupted. */
export const downloadStatusTable = `CREATE TABLE IF NOT EXISTS downloadStatus (
  userId INTEGER NOT NULL,
  unfinished INTEGER NOT NULL,
  PRIMARY KEY (userId)
)`;

/** How the user has sorted the case list (`sortBy`), and whose cases the list shows (`viewBy`). */
export const caseViewSortTable = `CREATE TABLE IF NOT EXISTS caseViewSort (
  userId INTEGER NOT NULL PRIMARY KEY,
  sortBy TEXT,
  viewBy TEXT
)`;

/**
 * A day for which the device has downloaded the cases. `view` says whose cases: "coverageRep", "both" and "all" are
 * choices in the sign-in preferences, a number is the id of a representative.
 */
export const loadedDaysTable = `CREATE TABLE IF NOT EXISTS loadedDays (
  userId INTEGER NOT NULL,
  view TEXT NOT NULL,
  day TEXT NOT NULL,
  PRIMARY KEY (userId, view, day)
)`;

/** The app does not use this table. */
export const errorTable = `CREATE TABLE IF NOT EXISTS error (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  userId INTEGER NOT NULL,
  message TEXT NOT NULL,
  utcDateTime TEXT NOT NULL,
  place TEXT
)`;
