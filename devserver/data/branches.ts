/** The branches of the sample company, its companies (business units), and their settings. */

export interface Branch {
  branchId: number;
  branchName: string;
  branchStreet1: string;
  /**
   * Empty if the address has no second line.
   */
  branchStreet2: string;
  branchCity: string;
  branchState: string;
  /**
   * A text, because a zip code can begin with a zero, as 04001 does.
   */
  branchZip: string;
  branchPhone: string;
}

/**
 * The ids connect the branches with the rest of the sample: hospitals, physicians and shipping
 * methods are selected by them when cases are created.
 */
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

/** The branch that lends kits from its loaner bank. */
export const loanerBankBranchId = 22;

/**
 * Returns an empty text for an unknown id, instead of throwing an error.
 */
export function branchName(branchId: number): string {
  return branches.find((branch) => branch.branchId === branchId)?.branchName ?? '';
}

/** Settings that are sent for each branch and for the default manufacturer. The manufacturer has priority. */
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

/**
 * Joins three groups of settings into one flat record for each branch: its address, the shared
 * settings, and those that only branches have. Later entries replace earlier ones, so a shared
 * setting that is repeated below the spread would lose its shared value.
 */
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

/**
 * Connects the default manufacturer with the records of `createBusinessSettings`, which repeat
 * this id.
 */
export const manufacturerId = 5;

/**
 * The spread has to come first, so that the three entries after it replace the numbers by true and
 * false. Their meaning is the same as in the shared settings (0 is false, 1 is true), so change
 * both places together.
 */
export function createDefaultManufacturer() {
  return {
    ...sharedSettings,
    // The manufacturer's record contains true and false where the branches have 1 and 0.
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

/**
 * The flags are real booleans here. `createBusinessSettings` turns them into the texts 'true' and
 * 'false'.
 */
export interface Company {
  id: number;
  name: string;
  mobileAllowSetToZero: boolean;
  requireDiscrepancyCodeForPriceOverride: boolean;
}

/** Sorted as texts, the ids 9 and 83 change places. So the tests find code that compares ids as texts. */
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

/** Returns one record for each company and e-mail address. Company 0 stands for the standard recipients of a branch. */
export function createBusinessSettings() {
  // It has the same form as a member of `companies`, so that the last step can treat both alike.
  // It stays out of that list, whose readers therefore do not meet the id 0.
  const standard = {
    id: 0,
    name: 'Standard',
    mobileAllowSetToZero: false,
    requireDiscrepancyCodeForPriceOverride: false,
  };
  // Each branch gets four records: two for the standard recipients and one for each of the two
  // companies. So the same company id occurs several times, and only `emailId` is different in
  // each record.
  const recipients = branches.flatMap((branch) => [
    { company: standard, branch, emailIdValue: `orders.${branch.branchId}@northmark.example` },
    { company: standard, branch, emailIdValue: `operations.${branch.branchId}@northmark.example` },
    ...companies.map((company) => ({
      company,
      branch,
      emailIdValue: `company${company.id}.${branch.branchId}@northmark.example`,
    })),
  ]);
  // The e-mail ids follow from the position: 701 to 704 belong to branch 21, 705 to 708 to branch
  // 22. A new branch or company in the middle moves the ids after it.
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
