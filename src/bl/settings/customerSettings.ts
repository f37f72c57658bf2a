/** The switches and values of one branch, by which the screens decide what they offer. */

/** As the server sent it. */
type Stored = string | number | null;

export interface CustomerSettings {
  userId: Stored;
  /** GS1 application identifiers, of two and of three digits, that the scanners accept. */
  gs1AI2s: Stored;
  gs1AI3s: Stored;
  /** How many lines one upload of a count carries. */
  inventoryCountPostBatchSize: Stored;
  /** Who signs the usage. */
  usageSignatureCaptureSalesRep: Stored;
  usageSignatureCaptureAccountRep: Stored;
  showSignaturesOnSOF: Stored;
  branchName: Stored;
  branchStreet1: Stored;
  branchStreet2: Stored;
  branchCity: Stored;
  branchState: Stored;
  branchZip: Stored;
  branchPhone: Stored;
  /** Cases carry an identifier of the patient. */
  caseIdentifierEnabled: boolean;
  caseIdentifierRequirementEnabled: boolean;
  caseIdentifierRequirementActivationDate: Stored;
  patientDOBEnabled: boolean;
  accessToReplenShipMethodsEnabled: boolean;
  shipMethodAtItemLevelEnabled: boolean;
  /** Cases carry the manufacturer's own case id, shown under this name. */
  caseIdNameEnabled: boolean;
  caseIdName: Stored;
  caseIdNameActivationDate: Stored;
  revisionInfoEnabled: boolean;
  revisionInfoRequired: boolean;
  revisionInfoActivationDate: Stored;
  defaultManufId: Stored;
  defaultManufName: Stored;
  /** Choosing a revision shows a warning: the text itself, or "msg.submit_prod_complaint" for the app's own. */
  showWarningMessage: boolean;
  warningMessageText: Stored;
  mobileLoanerBankRequests: boolean;
  /** 1 to 6, the number of a date and time format. */
  isoDateTimeFormat: Stored;
  inventoryScanWarehouse: boolean;
  isPriceLookupEnabled: boolean;
  isNationalProviderIdEnabled: boolean;
  useSerialNumberAsLotCode: boolean;
  /** By how many days shipments arrive before the surgery. */
  arriveByDaysPriorToSurgeryDate: Stored;
  parallelLoadingEnabled: boolean;
  /** 0 hides the availability check of kits. */
  availabilityCheckEnabled: Stored;
  defaultLoanerBankBranchId: Stored;
}

/** What holds until the settings of a branch are known. */
export function customerSettings(): CustomerSettings {
  return {
    userId: null,
    gs1AI2s: null,
    gs1AI3s: null,
    inventoryCountPostBatchSize: null,
    usageSignatureCaptureSalesRep: null,
    usageSignatureCaptureAccountRep: null,
    showSignaturesOnSOF: null,
    branchName: '',
    branchStreet1: '',
    branchStreet2: '',
    branchCity: '',
    branchState: '',
    branchZip: '',
    branchPhone: '',
    caseIdentifierEnabled: false,
    caseIdentifierRequirementEnabled: false,
    caseIdentifierRequirementActivationDate: null,
    patientDOBEnabled: false,
    accessToReplenShipMethodsEnabled: false,
    shipMethodAtItemLevelEnabled: false,
    caseIdNameEnabled: false,
    caseIdName: '',
    caseIdNameActivationDate: null,
    revisionInfoEnabled: false,
    revisionInfoRequired: true,
    revisionInfoActivationDate: null,
    defaultManufId: '',
    defaultManufName: '',
    showWarningMessage: true,
    warningMessageText: 'msg.submit_prod_complaint',
    mobileLoanerBankRequests: false,
    isoDateTimeFormat: 1,
    inventoryScanWarehouse: false,
    isPriceLookupEnabled: false,
    isNationalProviderIdEnabled: false,
    useSerialNumberAsLotCode: false,
    arriveByDaysPriorToSurgeryDate: 3,
    parallelLoadingEnabled: true,
    availabilityCheckEnabled: null,
    defaultLoanerBankBranchId: null,
  };
}
