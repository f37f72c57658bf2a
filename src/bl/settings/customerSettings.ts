/** The settings of a branch, which decide what the pages show. */
import type { BranchSettings } from '../../database/settings/settings.ts';

type Stored = string | number | null;

/**
 * To add a setting, add its default value here. If the default is true or false, the stored value is converted to true
 * or false, too.
 */
const defaults = {
  userId: null as Stored,
  /** The numbers of the GS1 fields that scans may contain, with 2 and with 3 digits. For example, "10" is the lot. */
  gs1AI2s: null as Stored,
  gs1AI3s: null as Stored,
  /** The highest number of lines in one upload of a count. */
  inventoryCountPostBatchSize: null as Stored,
  /** Whether the sales representative and the hospital must sign the usage. */
  usageSignatureCaptureSalesRep: null as Stored,
  usageSignatureCaptureAccountRep: null as Stored,
  showSignaturesOnSOF: null as Stored,
  branchName: '' as Stored,
  branchStreet1: '' as Stored,
  branchStreet2: '' as Stored,
  branchCity: '' as Stored,
  branchState: '' as Stored,
  branchZip: '' as Stored,
  branchPhone: '' as Stored,
  /** True if cases have a field for an identifier of the patient. */
  caseIdentifierEnabled: false,
  caseIdentifierRequirementEnabled: false,
  caseIdentifierRequirementActivationDate: null as Stored,
  patientDOBEnabled: false,
  accessToReplenShipMethodsEnabled: false,
  shipMethodAtItemLevelEnabled: false,
  /** True if cases have a field for the manufacturer's own case id. `caseIdName` is the name of the field. */
  caseIdNameEnabled: false,
  caseIdName: '' as Stored,
  caseIdNameActivationDate: null as Stored,
  revisionInfoEnabled: false,
  revisionInfoRequired: true,
  revisionInfoActivationDate: null as Stored,
  defaultManufId: '' as Stored,
  defaultManufName: '' as Stored,
  /** True if a warning appears when the user chooses the manufacturer of the old implant in a revision surgery. */
  showWarningMessage: true,
  /** The text of this warning. "msg.submit_prod_complaint" stands for the app's own text. */
  warningMessageText: 'msg.submit_prod_complaint' as Stored,
  mobileLoanerBankRequests: false,
  /** The number of the date and time format, from 1 to 6. */
  isoDateTimeFormat: 1 as Stored,
  inventoryScanWarehouse: false,
  isPriceLookupEnabled: false,
  /** True if the user may have to answer questions before a price lookup. */
  useModelN: false,
  isNationalProviderIdEnabled: false,
  useSerialNumberAsLotCode: false,
  /** True if users can switch on the scanning of a whole sticker sheet. */
  multiBarcodeScanEnabled: false,
  /** A counted unit is marked if it expires within this number of days. */
  advanceExpirationCutoff: 0 as Stored,
  /** Shipments should arrive this number of days before the surgery. */
  arriveByDaysPriorToSurgeryDate: 3 as Stored,
  parallelLoadingEnabled: true,
  /** 0 if the app does not offer the kit check. */
  availabilityCheckEnabled: null as Stored,
  defaultLoanerBankBranchId: null as Stored,
};

export type CustomerSettings = typeof defaults;

export const customerSettings = (): CustomerSettings => ({ ...defaults });

export const isOn = (stored: unknown) => stored === 'true' || Number(stored) === 1;

/** Without a row, returns the default values, in which `userId` is null. */
export function readCustomerSettings(row: BranchSettings | undefined): CustomerSettings {
  if (!row) return customerSettings();
  const values = Object.entries(defaults).map(([name, value]) => {
    const stored = row[name as keyof CustomerSettings];
    return [name, typeof value === 'boolean' ? isOn(stored) : stored];
  });
  return Object.fromEntries(values) as CustomerSettings;
}
