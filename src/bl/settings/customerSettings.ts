/** The switches and values of one branch, by which the screens decide what they offer. */
import type { BranchSettings } from '../../database/settings/settings.ts';

/** As the server sent it. */
type Stored = string | number | null;

/** What holds until the settings of a branch are known. A new setting takes its place here; switches are true or false. */
const defaults = {
  userId: null as Stored,
  /** GS1 application identifiers, of two and of three digits, that the scanners accept. */
  gs1AI2s: null as Stored,
  gs1AI3s: null as Stored,
  /** How many lines one upload of a count carries. */
  inventoryCountPostBatchSize: null as Stored,
  /** Who signs the usage. */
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
  /** Cases carry an identifier of the patient. */
  caseIdentifierEnabled: false,
  caseIdentifierRequirementEnabled: false,
  caseIdentifierRequirementActivationDate: null as Stored,
  patientDOBEnabled: false,
  accessToReplenShipMethodsEnabled: false,
  shipMethodAtItemLevelEnabled: false,
  /** Cases carry the manufacturer's own case id, shown under this name. */
  caseIdNameEnabled: false,
  caseIdName: '' as Stored,
  caseIdNameActivationDate: null as Stored,
  revisionInfoEnabled: false,
  revisionInfoRequired: true,
  revisionInfoActivationDate: null as Stored,
  defaultManufId: '' as Stored,
  defaultManufName: '' as Stored,
  /** Choosing a revision shows a warning: the text itself, or "msg.submit_prod_complaint" for the app's own. */
  showWarningMessage: true,
  warningMessageText: 'msg.submit_prod_complaint' as Stored,
  mobileLoanerBankRequests: false,
  /** 1 to 6, the number of a date and time format. */
  isoDateTimeFormat: 1 as Stored,
  inventoryScanWarehouse: false,
  isPriceLookupEnabled: false,
  /** Contract prices depend on questions about the case. */
  useModelN: false,
  isNationalProviderIdEnabled: false,
  useSerialNumberAsLotCode: false,
  /** A whole sticker sheet can be scanned from one picture, if the user wants it. */
  multiBarcodeScanEnabled: false,
  /** For how many days before it expires a counted unit is marked. */
  advanceExpirationCutoff: 0 as Stored,
  /** By how many days shipments arrive before the surgery. */
  arriveByDaysPriorToSurgeryDate: 3 as Stored,
  parallelLoadingEnabled: true,
  /** 0 hides the availability check of kits. */
  availabilityCheckEnabled: null as Stored,
  defaultLoanerBankBranchId: null as Stored,
};

export type CustomerSettings = typeof defaults;

export const customerSettings = (): CustomerSettings => ({ ...defaults });

/** Whether a switch that came from the server is on. */
export const isOn = (stored: unknown) => stored === 'true' || Number(stored) === 1;

/** The record of a branch; the one with the default values, and without a user, when the branch has no row. */
export function readCustomerSettings(row: BranchSettings | undefined): CustomerSettings {
  if (!row) return customerSettings();
  const values = Object.entries(defaults).map(([name, value]) => {
    const stored = row[name as keyof CustomerSettings];
    return [name, typeof value === 'boolean' ? isOn(stored) : stored];
  });
  return Object.fromEntries(values) as CustomerSettings;
}
