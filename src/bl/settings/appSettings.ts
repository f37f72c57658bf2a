/** Puts stored settings in force: those of the user at sign-in, those of its branch for a case. */
import type { Id } from '../../core/id.ts';
import { app } from './app.ts';
import type { CustomerSettings } from './customerSettings.ts';
import { settings } from './settings.ts';

/** What depends on the branch of a case. All else is the same for all cases of the user. */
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

/** The settings for a case of that branch. A branch without any has those of the user. */
export async function branchSettings(branchId: Id): Promise<CustomerSettings> {
  const record = await settings.getCustomerSettingsByBranchId(branchId);
  if (record.userId === null) return app.customerSettings;
  const ofBranch = Object.fromEntries(branchFields.map((field) => [field, record[field]]));
  return { ...app.customerSettings, ...ofBranch };
}

/** A user for whom none are stored keeps what is in force. */
export async function setAppSettings(): Promise<void> {
  const [record, caseIdentifierEnabled] = await Promise.all([
    settings.getCustomerSettings(),
    settings.isCaseIdentifierEnabled(),
  ]);
  if (record.userId !== null) app.customerSettings = record;
  app.userSettings.caseIdentifierEnabled = caseIdentifierEnabled;
}
