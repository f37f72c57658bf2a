/** The branches of the sample company, its companies (business units) and the settings they work under. */

export interface Branch {
  branchId: number;
  branchName: string;
  branchStreet1: string;
  branchStreet2: string;
  branchCity: string;
  branchState: string;
  branchZip: string;
  branchPhone: string;
}

export const branches: readonly Branch[] = [
  {
    branchId: 21,
    branchName: 'Lakeshore',
    branchStreet1: '1400 Harbor Light Road',
    branchStreet2: 'Suite 210',
    branchCity: 'Port Ellery',
    branchState: 'OH',
    branchZip: '44001',
    branchPhone: '555-0121',
  },
  {
    branchId: 22,
    branchName: 'Prairie Valley and Western Counties',
    branchStreet1: '88 Old Mill Parkway',
    branchStreet2: '',
    branchCity: 'Harlan Springs',
    branchState: 'IA',
    branchZip: '50011',
    branchPhone: '555-0122',
  },
  {
    branchId: 23,
    branchName: 'Rivière-Nord',
    branchStreet1: "9 Rue de l'Écluse",
    branchStreet2: '',
    branchCity: 'Sainte-Odile',
    branchState: 'ME',
    branchZip: '04001',
    branchPhone: '555-0123',
  },
];

/** The branch from whose loaner bank kits are borrowed. */
export const loanerBankBranchId = 22;

export function branchName(branchId: number): string {
  return branches.find((branch) => branch.branchId === branchId)?.branchName ?? '';
}

/** What the default manufacturer says as well, and then overrules every branch with. */
const sharedSettings = {
  revisionInfoRequired: 0,
  showWarningMessage: 0,
  warningMessageText: 'msg.submit_prod_complaint',
  useSerialNumberAsLotCode: false,
  arriveByDaysPriorToSurgeryDate: 2,
  useStrongPassword: false,
  pswrdExpiresDays: 90,
  pswrdExpiresWarnDays: 14,
  businessUnitIOEnabled: false,
  availabilityCheckEnabled: true,
  useModelN: true,
  requireDiscrepancyCodeForPriceOverride: 1,
  multiBarcodeScanEnabled: true,
};

export function createBranchSettings() {
  return branches.map((branch) => ({
    ...branch,
    ...sharedSettings,
    gs1AI2s: '01,10,17,21',
    gs1AI3s: '240',
    inventoryCountPostBatchSize: 50,
    usageSignatureCaptureSalesRep: 1,
    usageSignatureCaptureAccountRep: 1,
    showSignaturesOnSOF: 1,
    caseIdentifierRequirementActivationDate: '',
    isoDateTimeFormat: 4,
    advanceExpirationCutoff: 30,
    daysSyncReminder: 7,
    defaultLoanerBankBranchId: loanerBankBranchId,
    caseIdentifierEnabled: true,
    patientDOBEnabled: true,
    accessToReplenShipMethodsEnabled: true,
    caseIdentifierRequirementEnabled: false,
    shipMethodAtItemLevelEnabled: true,
    mobileLoanerBankRequests: true,
    nationalProviderIdEnabled: true,
    endpointSettingsConfigured: true,
    parallelLoadingEnabled: true,
  }));
}

export const manufacturerId = 5;

export function createDefaultManufacturer() {
  return {
    ...sharedSettings,
    // Where the branches speak of 1 and 0, the manufacturer speaks of true and false.
    revisionInfoRequired: false,
    showWarningMessage: false,
    requireDiscrepancyCodeForPriceOverride: true,
    id: manufacturerId,
    name: 'Northmark Orthopaedics',
    caseIdName: 'Case Reference',
    caseIdNameActivationDate: '',
    revisionInfoActivationDate: '',
    caseIdNameEnabled: true,
    revisionInfoEnabled: true,
  };
}

export interface Company {
  id: number;
  name: string;
  mobileAllowSetToZero: boolean;
  requireDiscrepancyCodeForPriceOverride: boolean;
}

/** Id 9 sorts after 83 as text and before it as a number, which shows where the two are mixed up. */
export const companies: readonly Company[] = [
  {
    id: 9,
    name: 'Northmark Joints',
    mobileAllowSetToZero: true,
    requireDiscrepancyCodeForPriceOverride: false,
  },
  {
    id: 83,
    name: 'Northmark Trauma, Extremities and Biologics',
    mobileAllowSetToZero: false,
    requireDiscrepancyCodeForPriceOverride: true,
  },
];

/** One record per company and e-mail address; company 0 stands for the standard recipients of a branch. */
export function createBusinessSettings() {
  const standard = {
    id: 0,
    name: 'Standard',
    mobileAllowSetToZero: false,
    requireDiscrepancyCodeForPriceOverride: false,
  };
  const recipients = branches.flatMap((branch) => [
    { company: standard, branch, emailIdValue: `orders.${branch.branchId}@northmark.example` },
    { company: standard, branch, emailIdValue: `operations.${branch.branchId}@northmark.example` },
    ...companies.map((company) => ({
      company,
      branch,
      emailIdValue: `company${company.id}.${branch.branchId}@northmark.example`,
    })),
  ]);
  return recipients.map(({ company, branch, emailIdValue }, index) => ({
    id: company.id,
    name: company.name,
    manufacturerId,
    emailId: 701 + index,
    emailIdValue,
    branchId: branch.branchId,
    active: 'true',
    requireDiscrepancyCodeForPriceOverride: String(company.requireDiscrepancyCodeForPriceOverride),
    mobileAllowSetToZero: String(company.mobileAllowSetToZero),
    orderIntegrationEnabled: 'true',
    useHospitalSystemErp: 'false',
  }));
}
