/** The tables of the default database, which is open before the user chooses a customer. */

/** The name of the default database and of its file. */
export const defaultDatabase = 'Trelvo';

/** The customer codes entered on this device. */
const customersTable = `CREATE TABLE IF NOT EXISTS customers (
  customer TEXT NOT NULL,
  PRIMARY KEY (customer)
)`;

/** The latest single sign-on of each customer. `ssoTimeout` is in seconds, `lastLogin` in milliseconds since 1970. */
const ssodataTable = `CREATE TABLE IF NOT EXISTS ssodata (
  customer TEXT NOT NULL,
  ssoURL TEXT NOT NULL,
  ssoTimeout TEXT NOT NULL,
  lastLogin TEXT NOT NULL,
  userId TEXT NOT NULL,
  PRIMARY KEY (customer)
)`;

/** The app version that stored the data on this device. */
const appversionTable = `CREATE TABLE IF NOT EXISTS appversion (
  version TEXT NOT NULL,
  PRIMARY KEY (version)
)`;

export const defaultTables = [customersTable, ssodataTable, appversionTable] as const;
