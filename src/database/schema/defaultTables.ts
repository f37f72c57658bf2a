/** The tables of the default database, which is there before any customer is chosen. */

/** Its name, which is also that of its file. */
export const defaultDatabase = 'Trelvo';

/** The customer codes entered on this device. */
const customersTable = `CREATE TABLE IF NOT EXISTS customers (
  customer TEXT NOT NULL,
  PRIMARY KEY (customer)
)`;

/** The last single sign-on of each customer: `ssoTimeout` in seconds, `lastLogin` in epoch milliseconds. */
const ssodataTable = `CREATE TABLE IF NOT EXISTS ssodata (
  customer TEXT NOT NULL,
  ssoURL TEXT NOT NULL,
  ssoTimeout TEXT NOT NULL,
  lastLogin TEXT NOT NULL,
  userId TEXT NOT NULL,
  PRIMARY KEY (customer)
)`;

/** The app version to which the device's data belong. */
const appversionTable = `CREATE TABLE IF NOT EXISTS appversion (
  version TEXT NOT NULL,
  PRIMARY KEY (version)
)`;

export const defaultTables = [customersTable, ssodataTable, appversionTable] as const;
