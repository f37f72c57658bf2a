/** Tables for the lists of codes: states of cases and kits, reasons for prices, and ways of shipping. */

const labelledCode = `
  userId INTEGER NOT NULL,
  id INTEGER NOT NULL,
  name TEXT NOT NULL,
  label_key TEXT NULL,
  PRIMARY KEY (userId, id)
`;

export const caseStatusCodesTable = `CREATE TABLE IF NOT EXISTS caseStatusCodes (${labelledCode})`;

/** A reason for cancelling a case. */
export const caseCancelCodesTable = `CREATE TABLE IF NOT EXISTS caseCancelCodes (${labelledCode})`;

export const caseShipmentStatusCodesTable = `CREATE TABLE IF NOT EXISTS caseShipmentStatusCodes (${labelledCode})`;

export const kitStatusCodesTable = `CREATE TABLE IF NOT EXISTS kitStatusCodes (
  userId INTEGER NOT NULL,
  id INTEGER NOT NULL,
  name TEXT NOT NULL,
  PRIMARY KEY (userId, id)
)`;

/** A reason for a price that differs from the list price. */
export const priceExceptionCodesTable = `CREATE TABLE IF NOT EXISTS priceExceptionCodes (
  userId INTEGER NOT NULL,
  branchId INTEGER NOT NULL,
  id INTEGER NOT NULL,
  name TEXT NOT NULL,
  type TEXT,
  businessUnitId TEXT
)`;

/** An answer that can be chosen if a case revises an earlier surgery. */
export const manufRevisedChoisesTable = `CREATE TABLE IF NOT EXISTS manufRevisedChoises (
  userId INTEGER NOT NULL,
  id INTEGER NOT NULL,
  name TEXT NULL,
  active INTEGER NULL,
  isDefault INTEGER NULL,
  PRIMARY KEY (userId, id)
)`;

/** A way in which used items are replenished. */
export const replenShippingMethodsTable = `CREATE TABLE IF NOT EXISTS replenShippingMethods (
  userId INTEGER NOT NULL,
  id INTEGER NOT NULL,
  name TEXT NULL,
  description TEXT NULL,
  active BOOLEAN NULL,
  isDefault BOOLEAN NULL,
  eRPCode TEXT NULL,
  PRIMARY KEY (userId, id)
)`;

/** A shipping method (carrier) that a branch offers. */
export const shippingMethodsTable = `CREATE TABLE IF NOT EXISTS shippingMethods (
  userId INTEGER NOT NULL,
  id INTEGER NOT NULL,
  branchId INTEGER NOT NULL,
  name TEXT NULL,
  PRIMARY KEY (id, userId, branchId)
)`;

/** A shipping method (carrier) for requests to a loaner bank. */
export const loanerBankShippingMethodsTable = `CREATE TABLE IF NOT EXISTS loanerBankShippingMethods (
  userId INTEGER NOT NULL,
  id INTEGER NOT NULL,
  branchId INTEGER NOT NULL,
  name TEXT NULL,
  PRIMARY KEY (userId, id)
)`;
