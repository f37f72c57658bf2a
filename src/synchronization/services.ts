/**
 * Lists all services of the server, with their parameters in the order in which they are sent. Some parameters have two
 * spellings, for example `sessionId` and `sessionID`, and each service accepts only one of them.
 */
const session = ['customer', 'sessionId'] as const;
const page = [...session, 'numRecords', 'requestNum'] as const;
const oneCase = [...session, 'caseId'] as const;
const casesOfRep = [
  'customer',
  'sessionID',
  'salesRepID',
  'startDate',
  'endDate',
  'numRecords',
  'requestNum',
] as const;
const reportPage = [...session, 'salesRepId', 'startDate', 'endDate', 'numRecords', 'requestNum'] as const;
const kitItems = [...session, 'startDate', 'endDate', 'downloadType', 'caseIds'] as const;
const catalogBatch = [...session, 'batchNumber', 'lastCatDownloaded'] as const;
const batch = [...session, 'batchNumber'] as const;
const firstCounted = [...session, 'prodSysCats', 'productSystems', 'caseStatuses'] as const;
const codesCounted = ['kitStatuses', 'priceExceptionCodes'] as const;
const othersCounted = [
  'addresses',
  'warehouses',
  'salesReps',
  'hospitals',
  'physicians',
  'procedures',
  'procedureSalesRep',
  'cases',
  'kits',
  'catalog',
  'gtins',
  'replShipMethods',
  'shippingMethods',
  'salesRepId',
  'startDate',
  'endDate',
] as const;

export const services = {
  // Sign-in and device
  login: ['customer', 'username', 'password', 'platform', 'independent'],
  loginSAML: ['customer', 'userName', 'platform'],
  checkCustomerSSO: session,
  updateDeviceInfo: [...session, 'deviceOsVersion', 'deviceModel', 'deviceCarrier', 'hhAppVersion'],
  getProperties: ['path'],
  getNPI: ['path'],

  // Reference lists. `numRecords` and `requestNum` say which part of the list the server returns.
  getProceduresSalesRep: page,
  getSalesRepsV2: page,
  getPhysiciansNewV2: page,
  getHospitalsV2: page,
  getAddressesV2: page,
  getProductSystemsV2: page,
  getWarehousesV2: page,
  getProdSystemCatsV2: page,
  getPriceExceptionCodes: page,
  getBusinessSettingsV2: page,
  getCoverageReps: page,
  getProceduresSalesRepV4: page,
  getSalesRepsV4: page,
  getPhysiciansNewV4: page,
  getHospitalsV4: page,
  getAddressesV4: page,
  getProductSystemsV4: page,
  getWarehousesV4: page,
  getProdSystemCatsV4: page,
  getCaseStatusCodes: page,
  getCaseShipmentStatusCodes: page,
  getKitStatusCodes: page,
  getPriceExceptionCodesV4: page,
  getBusinessSettingsV4: page,
  getCoverageRepsV4: page,

  // Settings and reference lists. The server always sends them completely.
  getCaseCancelTypes: session,
  getSettingsMultiBranchV4: session,
  getDefaultManufacturerV4: session,
  getAllManufacturerRevisedChoiceCodesV4: session,
  getAllReplenishmentShippingMethodCodesV4: session,
  getUserPermissionsV4: session,
  getShippingMethodsV4: session,
  getLoanerBankShippingMethods: session,
  getSettingsMultiBranch: session,
  getDefaultManufacturer: session,
  getAllManufacturerRevisedChoiceCodes: session,
  getManufacturerPreferenceSettingColumnSet: session,
  getAllReplenishmentShippingMethodCodes: session,
  getUserPermissions: session,
  getShippingMethods: session,
  getSalesRepWarehouses: session,

  // Catalog and stock
  getUserCatalog: catalogBatch,
  getUserCatalogV4: catalogBatch,
  getUserCatalogGtins: batch,
  getUserCatalogGtinsV4: batch,
  getWarehouseInventoryV2: [...session, 'warehouseId', 'batchNumber'],

  // Download counts
  getDownloadCounts_old: [...firstCounted, ...codesCounted, ...othersCounted],
  getDownloadCountsV3: [...firstCounted, ...codesCounted, 'businessSettings', ...othersCounted],
  getDownloadCountsV4: [
    ...firstCounted,
    'caseShipmentStatuses',
    ...codesCounted,
    'businessSettings',
    ...othersCounted,
  ],

  // Case download
  getCaseHeaders: casesOfRep,
  getCaseHeadersSchedule: casesOfRep,
  getCaseTimestamps: casesOfRep,
  getCaseService: oneCase,
  getCaseNotes: oneCase,
  getLoanerBankRequest: oneCase,
  getCaseOrderPOs: oneCase,
  getCaseDetailV1: [...oneCase, 'isOldApp'],
  getCaseDetail2: [...oneCase, 'numRecords', 'requestNum'],
  getCaseDetail3: oneCase,
  getCaseShippingInstructions: oneCase,
  getCaseDetailFull: oneCase,
  getCaseExternalItems: [...oneCase, 'numRecords', 'requestNum'],
  getKitItems: [...session, 'kitInstanceId', 'numRecords', 'requestNum'],
  getKitItemsV2: kitItems,
  getKitItemsV3: kitItems,
  getKitItemsV4: kitItems,

  // Case upload and case checks
  updateCaseHeaderNewV2: [
    ...session,
    'caseID',
    'caseStatusID',
    'hospitalID',
    'notes',
    'patient',
    'physicianID',
    'procTypeID',
    'procDateTime',
    'productSystems',
    'salesRepId',
    'freight',
    'dob',
    'sex',
    'survey',
    'contactName',
    'patientWeight',
    'weightUnits',
    'patientHeight',
    'heightUnits',
    'activityLevel',
    'activityDesc',
    'implantRevision',
    'surgicalApproach',
    'complications',
    'eventLocation',
    'eventDesc',
    'consequences',
    'consequencesDesc',
    'returned',
    'decontamination',
    'notReturned',
    'products',
    'po',
    'ageOfPatient',
    'salesRepSignatureName',
    'salesRepSignatureData',
    'accountSignatureName',
    'accountSignatureData',
    'caseCancelType',
    'coverageRepId',
    'physicianFullname',
    'nationalProviderId',
    'selectedBranch',
    'isOldApp',
    'inventoryItemIds',
    'isConfirmed',
    'primaryInvoiceId',
    'physicianPreferenceId',
  ],
  updateCaseAdditionalMetaData: [
    ...oneCase,
    'isRevisionSurgery',
    'manufacturerRevisionId',
    'manufacturerCaseNamedValue',
  ],
  addLoanerBankRequest: [
    ...oneCase,
    'shipToAddressId',
    'attention',
    'arriveByDate',
    'shippingMethodId',
    'productSystemIds',
  ],
  addCaseShippingInstructions: [
    ...oneCase,
    'shipToAddressId',
    'shippingMethodId',
    'attention',
    'arriveByDate',
  ],
  postPhysicianPrefV2: [
    'customer',
    'sessionID',
    'physicianId',
    'procedureId',
    'hospitalId',
    'note',
    'productSystemIds',
    'selectedBranchId',
    'preferenceName',
    'inventoryItems',
    'caseId',
  ],
  checkCaseEntityAvailability: [...session, 'hospitalId'],
  getProdSysKitProfile: [...session, 'productSystemId'],
  getKitsATPService: [...session, 'productSystemStr', 'hospitalId', 'surgeryDate', 'branchId'],
  checkKitsATPService: oneCase,
  getAdjustedSurgeryDateTime: [...oneCase, 'surgeryDate'],

  // Usage upload and usage checks
  updateCaseUsedItems: [...oneCase, 'usageTimestamp', 'usedItems', 'requestNum'],
  updateCaseExternalItems: [...oneCase, 'usageTimestamp', 'externalItems', 'requestNum'],
  updateCaseUsageItems: [...oneCase, 'usageTimestamp', 'usageItems', 'requestNum'],
  updateCaseUsageItemsV2: [...oneCase, 'usageTimestamp', 'usageItems', 'requestNum'],
  checkInvalidCatalogNumber: [...oneCase, 'externalItems'],
  getRFIDDetails: [...oneCase, 'rfidItems'],
  cleanUpCaseOrders: oneCase,

  // Pricing
  getCasePricingType: oneCase,
  getCaseUsagePricing: oneCase,
  getCaseMultipleContract: [...oneCase, 'isRevisionEnabled', 'isCapEnabled'],
  getCappedContractPricing: [
    ...oneCase,
    'hospitalERPCode',
    'catalogNumbers',
    'contractId',
    'priceprogramid',
    'referencekey',
    'isRevisionEnabled',
    'isCapEnabled',
  ],
  updateCaseUsagePricing: [...oneCase, 'data'],

  // Photos
  getCasePhotoList: oneCase,
  getCasePhotoData: [...session, 'photoId', 'offset', 'byteCount'],
  getCaseImgLarge: [...session, 'imgId'],
  updatePhoto: ['customer', 'sessionID', 'caseID', 'categoryID', 'photoID', 'status', 'data'],
  postDeletePhoto: ['customer', 'sessionID', 'caseID', 'photoID'],

  // PDF forms and release notes
  getCasePDF: [...oneCase, 'companyIds', 'email'],
  getCasePDFSEF: [...oneCase, 'companyIds', 'email'],
  getReleasingNotesVersion: session,
  getReleaseNotesVersionPDF: [...session, 'versionId'],

  // Inventory counts
  postCycleCount: [...session, 'hospitalID', 'batchId', 'cycleCountDetail'],
  postInventoryScan: [...session, 'hospitalID', 'batchId', 'inventoryScanDetail'],
  postInventoryCountWarehouse: [
    ...session,
    'warehouseID',
    'batchId',
    'notes',
    'handheldBatchId',
    'inventoryScanDetail',
    'accountSignatureName',
    'accountSignatureData',
    'salesRepSignatureName',
    'salesRepSignatureData',
  ],
  postInventoryCountSignature: [...session, 'batchId', 'type', 'name', 'data'],
  getInventoryCountStatus: [...session, 'batchId'],

  // Reports and purchase orders
  getCasePOReport: reportPage,
  getCasePOReportByOrder: reportPage,
  updateCasePO: [...oneCase, 'salesRepId', 'po'],
  updateCasePOByOrder: [...oneCase, 'salesRepId', 'po'],
  getSalesReport: [...session, 'salesRepId', 'startDate', 'endDate'],
  getSalesData: ['customer', 'sessionID', 'salesRepId', 'strDate'],
} as const satisfies Record<string, readonly string[]>;

export type ServiceName = keyof typeof services;

type NamesWith<Parameters extends readonly string[]> = {
  [Name in ServiceName]: (typeof services)[Name] extends Parameters ? Name : never;
}[ServiceName];

/** The services that return a list. They need only the session and, at most, the requested part of the list. */
export type ListService = NamesWith<typeof session | typeof page>;
