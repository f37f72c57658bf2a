/**
 * The values that screens hand to one another. They live until the app ends and are never stored, so every start
 * begins with the values below. What only one module needs stays in that module.
 */
import type { Currency } from './currencies.ts';
import type { Id } from './id.ts';

export const shared = {
  // The open case

  /** Its branch, by which the reference lists are filtered. */
  selectedBranch: '' as Id,
  selectedBranchName: '',
  /** User id of its sales representative. */
  selectedSalesRep: '' as Id,
  /** Currency of its hospital. */
  selectedCurrency: undefined as Currency | undefined,
  /** Its record as loaded; none for a new case. */
  caseDetailsGlobal: undefined as Readonly<Record<string, unknown>> | undefined,
  /** Its loaner-bank request, if it has one. */
  lbrGlobal: undefined as Readonly<Record<string, unknown>> | undefined,
  /**
   * Its product systems: records joined by "~~", each of category id, category name, product system id, product
   * system name and quantity joined by "||".
   */
  productSystemGlobalStr: '',
  /** Shows it read-only; the case detail page locks its fields when it comes in, and resets this. */
  lockTheCase: false,
  /** Its usage or prices changed since it was last saved. */
  updateUsages: false,
  /** It has changes that the server has not accepted. Only `caseMarks` writes this. */
  noSaveG: true,
  /** Its surgery date and time were confirmed in the availability step. */
  isConfirmed: true,
  /** Its number serves as the manufacturer's case id. */
  useCaseNumberMCID: false,
  /** It is a copy of another case. */
  copyCaseFlag: false,
  /** Its list of POs was edited. */
  isPODirty: false,
  /** Its requested inventory items changed. */
  isInventoryItemsChanged: false,
  /** The choice of a physician preference card was reset. */
  isPreferenceReset: false,
  /** Hospital, physician or procedure changed since the preference card was chosen. */
  prefEntityChange: false,
  /** Name and id of the chosen preference card, and how many cards there are to choose from. */
  PreferenceSelectionName: '',
  PhysicianPreferenceSelectionId: '' as Id,
  PhysicianPreferenceCount: '' as Id,
  /** Ids that the server gave to the last uploaded case and its physician; 0 when it gave none. */
  CaseId: 0,
  physicianIdFromResponse: 0,
  /** A choice was confirmed in the e-mail list of the PDF forms; until then the list offers every address. */
  emailSelection: false,

  // The user

  /** Country code from the last sign-in on line. */
  userCountry: 'US',
  /** Branches whose hospitals the user sees. */
  userBranches: [] as readonly Id[],
  /** Locale of dates and pickers, which follows the language of the labels. */
  appLanguage: '',
  /** The selected customer signs in through single sign-on. */
  isSSOEnabledG: false,
  /** A reset and restart is under way: the screens are installed already. */
  isResetProcessed: false,

  // Lists and downloads

  /** Rows on one page of the long item lists. */
  size: 50,
  /** The next case list shows today only; its query resets this. */
  todayClicked: false,
  /** Cases in one request for details. */
  caseLoopingLimit: 10,

  // Usage, scanning and pricing

  /** What the server said about the RFIDs of the open case's usage; empty when nothing was wrong or asked. */
  rfidValidationStr: '' as unknown,
  /** The running scan comes from the RFID reader. */
  rfidScan: false,
  /** The usage entry was submitted with its button; the check of the entry resets this. */
  btnUsageSubmitClicked: false,
  /** Groups found by the last scan of a picture with several barcodes. */
  finalResultMultiBarcodeG: [] as readonly unknown[],
  /** Such a scan is running, so background mode stays on. */
  multiBarcodeScanningOn: false,
  /** The price lookup list is open. */
  getPriceUpdateTriggered: false,
};
