/** All pages of the app. Add new pages to `screens`. */
import { assignedKitsPage, kitContentsPage } from './case/assignedKits.ts';
import { caseCalendarPage } from './case/caseCalendar.ts';
import { caseDateRangePage } from './case/caseDateRange.ts';
import { caseDetailListPage } from './case/caseDetailList.ts';
import { caseIdentifierPage, genderPage } from './case/caseIdentifier.ts';
import { caseListPage } from './case/caseList.ts';
import { caseNotesPage } from './case/caseNotes.ts';
import { casePhotosPage } from './case/casePhotos.ts';
import { coverageRepPage, hospitalPage, procedurePage, salesRepPage } from './case/casePickers.ts';
import { caseSortPage } from './case/caseSort.ts';
import { createPreferencePage } from './case/createPreference.ts';
import { kitProfilePage } from './case/kitProfile.ts';
import { loanerBankPage } from './case/loanerBank.ts';
import { physicianPage } from './case/physicianPicker.ts';
import { postACasePage } from './case/postACase.ts';
import { preferenceNamePage } from './case/preferenceName.ts';
import { categoriesPage } from './case/productCategories.ts';
import { productsPage } from './case/products.ts';
import { itemRequestPage, requestedItemPage, requestedItemsPage } from './case/requestedItems.ts';
import { manufRevisedPage, revisionSurgeryPage } from './case/revisionSurgery.ts';
import { shipmentTrackingPage } from './case/shipmentTracking.ts';
import { shippingChoicePages } from './case/shippingRows.ts';
import { cancelCaseCodesPage, caseStatusPage } from './case/statusPicker.ts';
import { hospitalCountPage, hospitalEntryPage, hospitalListPage } from './counts/locationCount.ts';
import { entryPage, notesPage, warehouseCountPage, warehouseListPage } from './counts/warehouseCount.ts';
import { homePage } from './home/home.ts';
import type { Page } from './page.ts';
import { priceLookupPage } from './pricing/priceLookup.ts';
import { pricingItemPage } from './pricing/pricingItem.ts';
import { pricingPage } from './pricing/pricingList.ts';
import { openPOReportByOrderPage, openPOReportPage } from './reports/openPOReport.ts';
import { releaseNotesPage } from './reports/releaseNotes.ts';
import { salesReportPage } from './reports/salesReport.ts';
import { aboutSetUpPage } from './session/aboutSetUp.ts';
import { customerSelectPage } from './session/customerSelect.ts';
import { loginPage } from './session/login.ts';
import { setUpPage } from './session/setUp.ts';
import { scannerParsingPage } from './settings/scannerParsing.ts';
import { settingsPage } from './settings/settings.ts';
import { loadingCasesPage } from './sync/loadingCases.ts';
import { localDataPage } from './sync/localData.ts';
import { manualSyncPage } from './sync/manualSync.ts';
import { cartPage } from './usage/cart.ts';
import {
  inventoryLocationPage,
  lineInventoryLocationPage,
  lineShipToLocationPage,
  replShipMethodsPage,
  shipToLocationPage,
  typeReplenMethodPage,
  typeReplToPage,
  typeShipToPage,
} from './usage/choicePages.ts';
import { itemDetailPage } from './usage/itemDetail.ts';
import { assignedKitsPicker, catalogPicker } from './usage/itemPickers.ts';
import { lineEditPage, lineNotesPage } from './usage/lineEdit.ts';
import { scanPage } from './usage/scanPage.ts';
import { selectionTypePage } from './usage/selectionType.ts';
import { signaturePage } from './usage/signature.ts';
import { stockLocationsPage, stockPicker } from './usage/stockPicker.ts';
import { usageHubPage } from './usage/usageHub.ts';
import { usageLocationsPage } from './usage/usageLocations.ts';

// Read the setting directly here. Otherwise the bundler adds these pages to released builds.
const developmentPages: readonly Page[] =
  import.meta.env.VITE_DEVELOPMENT === 'true' ? (await import('./database/inspector.ts')).databasePages : [];

export const screens: readonly Page[] = [
  ...developmentPages,
  loginPage,
  customerSelectPage,
  setUpPage,
  aboutSetUpPage,
  homePage,
  caseListPage,
  caseSortPage,
  caseDateRangePage,
  caseCalendarPage,
  loadingCasesPage,
  manualSyncPage,
  settingsPage,
  scannerParsingPage,
  localDataPage,
  caseDetailListPage,
  postACasePage,
  caseStatusPage,
  salesRepPage,
  hospitalPage,
  physicianPage,
  procedurePage,
  coverageRepPage,
  cancelCaseCodesPage,
  caseIdentifierPage,
  genderPage,
  revisionSurgeryPage,
  manufRevisedPage,
  caseNotesPage,
  createPreferencePage,
  categoriesPage,
  preferenceNamePage,
  productsPage,
  kitProfilePage,
  loanerBankPage,
  ...shippingChoicePages,
  itemRequestPage,
  requestedItemsPage,
  requestedItemPage,
  itemDetailPage,
  usageHubPage,
  usageLocationsPage,
  inventoryLocationPage,
  shipToLocationPage,
  replShipMethodsPage,
  scanPage,
  selectionTypePage,
  typeReplToPage,
  typeShipToPage,
  typeReplenMethodPage,
  assignedKitsPicker,
  catalogPicker,
  stockLocationsPage,
  stockPicker,
  cartPage,
  lineEditPage,
  lineNotesPage,
  lineInventoryLocationPage,
  lineShipToLocationPage,
  signaturePage,
  pricingPage,
  pricingItemPage,
  priceLookupPage,
  casePhotosPage,
  assignedKitsPage,
  kitContentsPage,
  shipmentTrackingPage,
  openPOReportPage,
  openPOReportByOrderPage,
  salesReportPage,
  releaseNotesPage,
  warehouseListPage,
  warehouseCountPage,
  entryPage,
  notesPage,
  hospitalListPage,
  hospitalCountPage,
  hospitalEntryPage,
];
