/** Activates the user's stored settings, and returns the settings for the cases of a branch. */
import type { Id } from '../../core/id.ts';
import { app } from './app.ts';
import type { CustomerSettings } from './customerSettings.ts';
import { settings } from './settings.ts';

/** The settings that depend on the branch of a case. */
const branchFields = [
  'gs1AI2s',
  'gs1AI3s',
  'branchName',
  'branchStreet1',
  'branchStreet2',
  'branchCity',
  'branchState',
  'branchZip',
  'branchPhone',
  'caseIdentifierEnabled',
  'patientDOBEnabled',
  'accessToReplenShipMethodsEnabled',
  'caseIdentifierRequirementEnabled',
  'caseIdentifierRequirementActivationDate',
  'shipMethodAtItemLevelEnabled',
  'caseIdNameEnabled',
  'caseIdName',
  'revisionInfoEnabled',
  'defaultManufId',
  'defaultManufName',
  'usageSignatureCaptureSalesRep',
  'usageSignatureCaptureAccountRep',
  'mobileLoanerBankRequests',
  'defaultLoanerBankBranchId',
  'isoDateTimeFormat',
  'inventoryScanWarehouse',
  'useModelN',
] as const satisfies readonly (keyof CustomerSettings)[];

/** If the branch has no settings, returns those of the user. */
export async function branchSettings(branchId: Id): Promise<CustomerSettings> {
  const record = await settings.getCustomerSettingsByBranchId(branchId);
  if (record.userId === null) return app.customerSettings;
  const ofBranch = Object.fromEntries(branchFields.map((field) => [field, record[field]]));
  return { ...app.customerSettings, ...ofBranch };
}

/** If no settings are stored, the active settings do not change. */
export async function setAppSettings(): Promise<void> {
  const [record, caseIdentifierEnabled] = await Promise.all([
    settings.getCustomerSettings(),
    settings.isCaseIdentifierEnabled(),
  ]);
  if (record.userId !== null) app.customerSettings = record;
  app.userSettings.caseIdentifierEnabled = caseIdentifierEnabled;
}
