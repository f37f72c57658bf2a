/**
 * Tables for the settings of a branch and of its companies.
 *
 * To add a setting of a branch:
 *
 * - Add the column here.
 * - Add the setting to `database/settings/settings.ts`: to `branchColumns` if the server sends the setting for each
 *   branch, or to `manufacturerColumns` if the server sends it for the manufacturer.
 * - Add its default to `bl/settings/customerSettings.ts`.
 * - If each case needs the value of its own branch, add the setting to `branchFields` in `bl/settings/appSettings.ts`.
 *   Otherwise, all cases get the value of the user's own branch.
 *
 * Code that works on a case reads the setting from `openCase.settings`.
 */

/** The settings of a branch. */
export const settingsTable = `CREATE TABLE IF NOT EXISTS settings (
  userId INTEGER NOT NULL,
  branchId INTEGER NOT NULL,
  isListed BOOLEAN,
  gs1AI2s TEXT,
  gs1AI3s TEXT,
  inventoryCountPostBatchSize INTEGER NOT NULL,
  usageSignatureCaptureSalesRep BOOLEAN NOT NULL,
  usageSignatureCaptureAccountRep BOOLEAN NOT NULL,
  showSignaturesOnSOF BOOLEAN NOT NULL,
  branchName TEXT,
  branchStreet1 TEXT,
  branchStreet2 TEXT,
  branchCity TEXT,
  branchState TEXT,
  branchZip TEXT,
  branchPhone TEXT,
  caseIdentifierEnabled INTEGER NULL,
  patientDOBEnabled INTEGER NULL,
  accessToReplenShipMethodsEnabled INTEGER NULL,
  caseIdentifierRequirementEnabled INTEGER NULL,
  shipMethodAtItemLevelEnabled INTEGER NULL,
  caseIdNameEnabled INTEGER NULL,
  revisionInfoEnabled INTEGER NULL,
  caseIdName TEXT NULL,
  defaultManufId INTEGER NULL,
  defaultManufName TEXT,
  caseIdentifierRequirementActivationDate TEXT,
  caseIdNameActivationDate TEXT,
  revisionInfoActivationDate TEXT,
  revisionInfoRequired INTEGER NULL,
  showWarningMessage INTEGER NULL,
  warningMessageText TEXT NULL,
  mobileLoanerBankRequests INTEGER NULL,
  isNationalProviderIdEnabled BOOLEAN NOT NULL,
  isPriceLookupEnabled BOOLEAN NOT NULL,
  isoDateTimeFormat INTEGER NULL,
  inventoryScanWarehouse INTEGER NULL,
  advanceExpirationCutoff INTEGER NULL,
  useSerialNumberAsLotCode BOOLEAN NOT NULL,
  arriveByDaysPriorToSurgeryDate INTEGER NULL,
  useStrongPassword BOOLEAN NOT NULL,
  passwordExpiredDays INTEGER NULL,
  passwordExpiredWarnDays INTEGER NULL,
  daysSyncReminder INTEGER NULL,
  parallelLoadingEnabled BOOLEAN NOT NULL,
  defaultLoanerBankBranchId TEXT,
  businessUnitIOEnabled BOOLEAN NOT NULL,
  availabilityCheckEnabled BOOLEAN NOT NULL,
  useModelN INTEGER NOT NULL,
  requireDiscrepancyCodeForPriceOverride BOOLEAN NOT NULL,
  multiBarcodeScanEnabled BOOLEAN DEFAULT 0 NOT NULL,
  PRIMARY KEY (userId, branchId)
)`;

/** A company of a branch, with one of its e-mail addresses. A company with several addresses has several rows. */
export const businessSettingsTable = `CREATE TABLE IF NOT EXISTS businessSettings (
  userId INTEGER NOT NULL,
  manufacturerId INTEGER NOT NULL,
  id INTEGER NOT NULL,
  active TEXT NOT NULL,
  companyName TEXT NOT NULL,
  orderIntegrationEnabled TEXT,
  useHospitalSystemERP TEXT,
  emailId INTEGER,
  emailIdValue TEXT,
  branchId INTEGER,
  requireDiscrepancyCodeForPriceOverride BOOLEAN NOT NULL,
  mobileAllowSetToZero BOOLEAN NOT NULL,
  PRIMARY KEY (userId, id, emailId)
)`;
