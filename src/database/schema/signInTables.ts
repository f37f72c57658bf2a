/** What a sign-in leaves behind, and a user's own marks and choices. */

/** The stored login record of one user for this customer. */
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

/** One recorded online sign-in of the current user. */
export const historyLoginTable = `CREATE TABLE IF NOT EXISTS historyLogin (
  userId INTEGER NOT NULL,
  sessionId TEXT NOT NULL,
  date TEXT
)`;

/** The app version recorded at the user's full download. */
export const userVersionTable = `CREATE TABLE IF NOT EXISTS userVersion (
  userId INTEGER NOT NULL,
  version TEXT NOT NULL,
  PRIMARY KEY (userId)
)`;

/** The user's unfinished-download flag. */
export const downloadStatusTable = `CREATE TABLE IF NOT EXISTS downloadStatus (
  userId INTEGER NOT NULL,
  unfinished INTEGER NOT NULL,
  PRIMARY KEY (userId)
)`;

/** The user's sort and view choice of the case list. */
export const caseViewSortTable = `CREATE TABLE IF NOT EXISTS caseViewSort (
  userId INTEGER NOT NULL PRIMARY KEY,
  sortBy TEXT,
  viewBy TEXT
)`;

/** Days whose cases the user has, by the download that brought them. */
export const loadedDaysTable = `CREATE TABLE IF NOT EXISTS loadedDays (
  userId INTEGER NOT NULL,
  view TEXT NOT NULL,
  day TEXT NOT NULL,
  PRIMARY KEY (userId, view, day)
)`;

/** An error record; nothing writes or reads it. */
export const errorTable = `CREATE TABLE IF NOT EXISTS error (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  userId INTEGER NOT NULL,
  message TEXT NOT NULL,
  utcDateTime TEXT NOT NULL,
  place TEXT
)`;
