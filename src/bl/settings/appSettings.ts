/** Puts stored settings in force: those of the user at sign-in, those of a branch while one of its cases is open. */
import { app } from './app.ts';
import type { CustomerSettings } from './customerSettings.ts';
import { settings } from './settings.ts';

type Fields = readonly (keyof CustomerSettings)[];

/** What changes with each change of the branch. */
const branchFields: Fields = [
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
  'shipMethodAtItemLevelEnabled',
  'caseIdNameEnabled',
  'caseIdName',
  'revisionInfoEnabled',
  'defaultManufId',
  'defaultManufName',
  'usageSignatureCaptureSalesRep',
  'usageSignatureCaptureAccountRep',
  'mobileLoanerBankRequests',
  'isoDateTimeFormat',
  'inventoryScanWarehouse',
];

/** What holds from one sign-in to the next, whichever branch a case belongs to. */
const userFields: Fields = [
  'revisionInfoActivationDate',
  'caseIdNameActivationDate',
  'caseIdentifierRequirementActivationDate',
  'revisionInfoRequired',
  'showWarningMessage',
  'warningMessageText',
  'isNationalProviderIdEnabled',
  'isPriceLookupEnabled',
  'parallelLoadingEnabled',
];

/** A branch without settings leaves those in force as they are. */
export function applyCustomerSettings(record: CustomerSettings, furtherFields: Fields = []): void {
  if (record.userId === null) return;
  const fields = [...branchFields, ...furtherFields];
  Object.assign(app.customerSettings, Object.fromEntries(fields.map((field) => [field, record[field]])));
}

export async function setAppSettings(): Promise<void> {
  const [record, caseIdentifierEnabled] = await Promise.all([
    settings.getCustomerSettings(),
    settings.isCaseIdentifierEnabled(),
  ]);
  applyCustomerSettings(record, userFields);
  app.userSettings.caseIdentifierEnabled = caseIdentifierEnabled;
}
