/**
 * The settings of the user's branches, with one row for each branch. The server sends them in two replies: a record for
 * each branch, and the values of the default manufacturer, which replace the values of all branches.
 */
import type { Id } from '../../core/id.ts';
import { executeReader, executeTransaction, type SqlValue } from '../commands.ts';
import { serverSwitch } from '../serverSwitch.ts';
import { unsent } from '../unsentCases.ts';

/** A record as the server sends it. */
export type ServerRecord = Readonly<Record<string, unknown>>;

type Source = (record: ServerRecord) => SqlValue;

const received = (field: string) => (record: ServerRecord) => record[field] as SqlValue;
const switched = (field: string) => (record: ServerRecord) => serverSwitch(record[field]);
const dateText = (field: string) => (record: ServerRecord) => (record[field] || '') as string;

/** Describes columns whose names are the same as the field names in the server's record. */
function same<Name extends string>(source: (field: string) => Source, ...names: Name[]) {
  return Object.fromEntries(names.map((name) => [name, source(name)])) as Record<Name, Source>;
}

const branchColumns = {
  ...same(
    received,
    'branchId',
    'gs1AI2s',
    'gs1AI3s',
    'inventoryCountPostBatchSize',
    'usageSignatureCaptureSalesRep',
    'usageSignatureCaptureAccountRep',
    'showSignaturesOnSOF',
    'branchName',
    'branchStreet1',
    'branchStreet2',
    'branchCity',
    'branchState',
    'branchZip',
    'branchPhone',
    'revisionInfoRequired',
    'showWarningMessage',
    'warningMessageText',
    'isoDateTimeFormat',
    'advanceExpirationCutoff',
    'arriveByDaysPriorToSurgeryDate',
    'daysSyncReminder',
    'defaultLoanerBankBranchId',
    'requireDiscrepancyCodeForPriceOverride',
  ),
  ...same(
    switched,
    'caseIdentifierEnabled',
    'patientDOBEnabled',
    'accessToReplenShipMethodsEnabled',
    'caseIdentifierRequirementEnabled',
    'shipMethodAtItemLevelEnabled',
    'mobileLoanerBankRequests',
    'useSerialNumberAsLotCode',
    'useStrongPassword',
    'parallelLoadingEnabled',
    'businessUnitIOEnabled',
    'availabilityCheckEnabled',
    'useModelN',
    'multiBarcodeScanEnabled',
  ),
  ...same(dateText, 'caseIdentifierRequirementActivationDate'),
  isNationalProviderIdEnabled: switched('nationalProviderIdEnabled'),
  isPriceLookupEnabled: switched('endpointSettingsConfigured'),
  passwordExpiredDays: received('pswrdExpiresDays'),
  passwordExpiredWarnDays: received('pswrdExpiresWarnDays'),
  // Stock is always counted by warehouse, whatever the server sends.
  inventoryScanWarehouse: () => 1,
};

const manufacturerColumns = {
  ...same(received, 'caseIdName', 'warningMessageText', 'arriveByDaysPriorToSurgeryDate'),
  ...same(
    switched,
    'caseIdNameEnabled',
    'revisionInfoEnabled',
    'revisionInfoRequired',
    'showWarningMessage',
    'useSerialNumberAsLotCode',
    'useStrongPassword',
    'businessUnitIOEnabled',
    'availabilityCheckEnabled',
    'requireDiscrepancyCodeForPriceOverride',
    'multiBarcodeScanEnabled',
  ),
  ...same(dateText, 'caseIdNameActivationDate', 'revisionInfoActivationDate'),
  defaultManufId: received('id'),
  defaultManufName: received('name'),
  passwordExpiredDays: received('pswrdExpiresDays'),
  passwordExpiredWarnDays: received('pswrdExpiresWarnDays'),
  useModelN: (record: ServerRecord) => record.useModelN === true,
};

type Column = keyof typeof branchColumns | keyof typeof manufacturerColumns;

/** Switches are 1 or 0. Settings that only the manufacturer's record contains are null until that record is stored. */
export type BranchSettings = { readonly [Name in Column]: string | number | null } & {
  readonly userId: number;
  readonly branchId: number;
};

/**
 * `isListed` is 1 if the latest list contains the branch. Other branches keep their rows, because stored cases may
 * still need their settings.
 */
const branchNames = ['isListed', ...Object.keys(branchColumns)];

/**
 * Columns that are not overwritten if the branch already has a row, because `flagOtherPOs` compares the stored value
 * with the manufacturer's new value. `storeManufacturer` then stores the new value.
 */
const keptNames = ['businessUnitIOEnabled'];

const storeBranch = `
  INSERT INTO settings (userId, ${branchNames.join(', ')}) VALUES (?${', ?'.repeat(branchNames.length)})
  ON CONFLICT (userId, branchId) DO UPDATE SET ${branchNames
    .filter((name) => !keptNames.includes(name))
    .map((name) => `${name} = excluded.${name}`)
    .join(', ')}`;

const storeManufacturer = `
  UPDATE settings SET ${Object.keys(manufacturerColumns)
    .map((name) => `${name} = ?`)
    .join(', ')}
  WHERE userId = ?`;

/**
 * Flags all cases for a new download if `businessUnitIOEnabled` changes. This setting decides whether a case has one
 * PO, or one PO for each company. Unsent cases are not flagged, because they are downloaded anyway after they were
 * sent.
 */
const flagOtherPOs = `
  UPDATE caseHeaders SET updateDetail = 1
  WHERE userId = ?1 AND NOT (${unsent.caseHeaders})
    AND EXISTS (SELECT 1 FROM settings WHERE userId = ?1 AND businessUnitIOEnabled <> ?2)`;

async function first<R>(sql: string, ...values: readonly Id[]): Promise<R | undefined> {
  return (await executeReader<R>('customer', sql, values))[0];
}

export const settings = {
  /** Stores the records of all branches, or none if one of them fails. */
  saveMultiple(userId: Id, branches: readonly ServerRecord[]): Promise<void> {
    return executeTransaction('customer', [
      { sql: 'UPDATE settings SET isListed = 0 WHERE userId = ?', values: [userId] },
      {
        sql: storeBranch,
        data: branches,
        params: [userId, 1],
        properties: [],
        customParams: Object.values(branchColumns),
      },
    ]);
  },

  async saveDefaultManufacturer(userId: Id, manufacturer: ServerRecord): Promise<void> {
    const values = Object.values(manufacturerColumns).map((source) => source(manufacturer));
    const hasCompanyPOs = manufacturerColumns.businessUnitIOEnabled(manufacturer);
    await executeTransaction('customer', [
      { sql: flagOtherPOs, values: [userId, hasCompanyPOs] },
      { sql: storeManufacturer, values: [...values, userId] },
    ]);
  },

  /** Returns one branch, for settings that are the same in all branches. Prefers a branch in the latest list. */
  select: (userId: Id) =>
    first<BranchSettings>(
      'SELECT * FROM settings WHERE userId = ? ORDER BY isListed DESC, branchId LIMIT 1',
      userId,
    ),

  selectByBranchId: (userId: Id, branchId: Id) =>
    first<BranchSettings>('SELECT * FROM settings WHERE userId = ? AND branchId = ?', userId, branchId),

  async getBranchIdByUserId(userId: Id): Promise<number[]> {
    const sql = 'SELECT branchId FROM settings WHERE userId = ? ORDER BY branchId';
    return (await executeReader<{ branchId: number }>('customer', sql, [userId])).map((row) => row.branchId);
  },

  /** True if a case has one PO for each company. */
  async selectManufacturerBusinessIO(userId: Id): Promise<boolean> {
    return (await settings.select(userId))?.businessUnitIOEnabled === 1;
  },

  /** Returns the active companies, each once, sorted by name. */
  selectCompaniesByUserId(userId: Id): Promise<{ id: number; companyName: string }[]> {
    const sql = `
      SELECT DISTINCT id, companyName FROM businessSettings
      WHERE userId = ? AND active = 'true'
      ORDER BY companyName`;
    return executeReader('customer', sql, [userId]);
  },

  selectCompanyNameById(userId: Id, companyId: Id): Promise<{ companyName: string }[]> {
    const sql = 'SELECT DISTINCT companyName FROM businessSettings WHERE userId = ? AND id = ?';
    return executeReader('customer', sql, [userId, companyId]);
  },
};
