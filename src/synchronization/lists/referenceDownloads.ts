/** Downloads the lists from which users choose: people, places, products and codes. */
import { type Failure, failingWith } from '../../core/failures.ts';
import type { Id } from '../../core/id.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import { addresses } from '../../database/lists/addresses.ts';
import { businessSettings } from '../../database/lists/businessSettings.ts';
import { caseCancelCodes } from '../../database/lists/caseCancelCodes.ts';
import { caseShipmentStatusCodes } from '../../database/lists/caseShipmentStatusCodes.ts';
import { caseStatusCodes } from '../../database/lists/caseStatusCodes.ts';
import { coverageReps } from '../../database/lists/coverageReps.ts';
import { hospitals } from '../../database/lists/hospitals.ts';
import { kitStatusCodes } from '../../database/lists/kitStatusCodes.ts';
import type { LabelledCode } from '../../database/lists/labelledCodes.ts';
import { loanerBankShippingMethods } from '../../database/lists/loanerBankShippingMethods.ts';
import { type PhysicianRecord, physicians } from '../../database/lists/physicians.ts';
import { type PreferenceCard, physiciansPreference } from '../../database/lists/physiciansPreference.ts';
import { priceExceptionCodes } from '../../database/lists/priceExceptionCodes.ts';
import { procedures } from '../../database/lists/procedures.ts';
import { prodSystemCats } from '../../database/lists/prodSystemCats.ts';
import { productSystems } from '../../database/lists/productSystems.ts';
import { replenShippingMethods } from '../../database/lists/replenShippingMethods.ts';
import { salesReps } from '../../database/lists/salesReps.ts';
import { type ShippingMethod, shippingMethods } from '../../database/lists/shippingMethods.ts';
import { warehouses } from '../../database/lists/warehouses.ts';
import { userPreferences } from '../../database/settings/userPreferences.ts';
import { type Download, listDownload, requestList } from '../download.ts';
import { Silence } from '../silence.ts';

/** The server sends physicians in groups, together with their preference cards. */
interface PhysicianGroup {
  /**
   * Either field can be missing or null, which counts as an empty list.
   */
  readonly physicianWS?: readonly PhysicianRecord[] | null;
  readonly physicianPreferenceWS?: readonly PreferenceCard[] | null;
}

/**
 * Has the shape of a table for `listDownload`, but spreads one reply over two tables. `count`
 * covers the physicians alone, so `onUpdate` receives neither the number of groups nor that of the
 * preference cards.
 */
const physicianGroups = {
  async replaceAll(userId: Id, groups: readonly PhysicianGroup[]): Promise<void> {
    // Flattens the groups into one list before the call, because `replaceAll` replaces the user's
    // whole list: a call for each group would leave only the last group. For example, groups with
    // 2, null and 3 physicians give one list of 5.
    await physicians.replaceAll(
      userId,
      groups.flatMap(({ physicianWS }) => physicianWS ?? []),
    );
    // Runs only after the physicians are stored. If it rejects, the whole download fails with its
    // `storeError`.
    await physiciansPreference.replaceAll(
      userId,
      groups.flatMap(({ physicianPreferenceWS }) => physicianPreferenceWS ?? []),
    );
  },
  count: physicians.count,
};

interface SecondList<Entry> {
  /**
   * The request sends only `customer` and `sessionId`, without a page. A service that is added
   * here must not need other values.
   */
  readonly service: 'getCaseCancelTypes' | 'getLoanerBankShippingMethods';
  readonly table: {
    count(userId: Id): Promise<number>;
    /**
     * Unlike the `replaceAll` of a first list, this must leave the stored entries alone when it
     * gets an empty list, because that is what a failed request turns into.
     */
    saveMultiple(userId: Id, entries: readonly Entry[]): Promise<unknown>;
  };
  /**
   * Covers both the request and the storing of the second list, whereas the first list has a
   * failure for each.
   */
  readonly error: Failure;
}

/**
 * Downloads two lists, one after the other. Some companies do not have the second list. The server's reply is then not
 * a list, and the stored entries stay. If the server does not answer the second request, the function rejects only if
 * no entries of this list are stored.
 */
const withSecondList =
  <Entry>(first: Download, { service, table, error }: SecondList<Entry>): Download =>
  async (customer, userId, sessionId, onUpdate) => {
    // The first list must be stored before the second is requested. If it rejects, the second
    // request is never sent. `onUpdate` goes only to this download, so the reported count leaves
    // out the second list.
    await first(customer, userId, sessionId, onUpdate);
    await failingWith(error, async () => {
      // The `catch` belongs to the request alone. Errors from `requireOpen` and `saveMultiple`
      // below are not swallowed and still reject with `error`.
      const list = await requestList<Entry>(service, { customer, sessionId }).catch(async (cause) => {
        // The table is counted only if a missing answer is behind the error. With 0 stored entries
        // the error is passed on, since users would have nothing to choose from. With 12 stored
        // entries the download succeeds and keeps them.
        if (Silence.isBehind(cause) && (await table.count(userId)) === 0) throw cause;
        return [];
      });
      // Checked after the wait for the server and directly before writing, because the database
      // that is open may have changed in the meantime.
      requireOpen(customer);
      await table.saveMultiple(userId, list);
    });
  };

/**
 * Kept outside `referenceDownloads` so that it can be wrapped below. `requireSession` uses the
 * same service for its check, so a refused request here can be followed by a second one to
 * `getCaseStatusCodes`.
 */
const statusDownload = listDownload({
  service: 'getCaseStatusCodes',
  table: caseStatusCodes,
  storeError: [1097, 'msgErrorDownloadingCaseStatus'],
  requestError: [1098, 'msgErrorDownloadingCaseStatus'],
});

/**
 * Users of `caseStatusCodes` get both lists from one call. A failure to store the cancel codes
 * also carries 1098, the number that the first list uses for its request.
 */
const statusesWithReasons = withSecondList<LabelledCode>(statusDownload, {
  service: 'getCaseCancelTypes',
  table: caseCancelCodes,
  error: [1098, 'msgErrorDownloadingCaseStatus'],
});

/**
 * `as const` keeps this a pair of a number and a message key. Without it, the type would widen to
 * an array of strings and numbers. The pair serves both steps of the first list and the whole
 * second list.
 */
const shippingError = [1136, 'msgErrorDownloadingShipMethods'] as const;

const shippingDownload = listDownload({
  service: 'getShippingMethodsV4',
  table: shippingMethods,
  storeError: shippingError,
  requestError: shippingError,
});

/**
 * A company whose server answers the second request with something other than a list still gets a
 * successful download, with its ordinary shipping methods stored.
 */
const methodsWithLoanerBank = withSecondList<ShippingMethod>(shippingDownload, {
  service: 'getLoanerBankShippingMethods',
  table: loanerBankShippingMethods,
  error: shippingError,
});

/**
 * The keys are also the names that `getSalesRepList` passes to its `download` helper, so renaming
 * one affects that function. Each `listDownload` here sends a single request and does not ask for
 * a further part. Without a `page`, it requests 999 records with `requestNum` 0; product systems
 * request 10000 instead. A list that can outgrow its number therefore needs its own `page`. Where
 * `storeError` and `requestError` differ, the number tells whether the server or the device's
 * table caused the failure.
 */
export const referenceDownloads = {
  getProceduresSalesRep: listDownload({
    service: 'getProceduresSalesRepV4',
    table: procedures,
    storeError: [1121, 'msgErrorDownloadingProcedures'],
    requestError: [1122, 'msgErrorDownloadingProcedures'],
  }),

  salesReps: listDownload({
    service: 'getSalesRepsV4',
    table: salesReps,
    storeError: [1112, 'msgErrorDownloadingSalesReps'],
    requestError: [1113, 'msgErrorDownloadingSalesReps'],
  }),

  physicians: listDownload({
    service: 'getPhysiciansNewV4',
    // These values do not limit the reply: the server always sends the whole list.
    page: { numRecords: 0, requestNum: 50 },
    table: physicianGroups,
    storeError: [1118, 'msgErrorDownloadingPhysicians'],
    requestError: [1119, 'msgErrorDownloadingPhysicians'],
  }),

  hospitals: listDownload({
    service: 'getHospitalsV4',
    table: hospitals,
    storeError: [1115, 'msgErrorDownloadingHospitals'],
    requestError: [1116, 'msgErrorDownloadingHospitals'],
  }),

  addresses: listDownload({
    service: 'getAddressesV4',
    table: addresses,
    storeError: [1106, 'msgErrorDownloadingAddresses'],
    requestError: [1107, 'msgErrorDownloadingAddresses'],
  }),

  productSystems: listDownload({
    service: 'getProductSystemsV4',
    page: { numRecords: 10000, requestNum: 0 },
    table: productSystems,
    storeError: [1094, 'msgErrorDownloadingProductSystems'],
    requestError: [1095, 'msgErrorDownloadingProductSystems'],
  }),

  prodSystemCats: listDownload({
    service: 'getProdSystemCatsV4',
    table: prodSystemCats,
    storeError: [1091, 'msgErrorDownloadingProdSysCats'],
    requestError: [1092, 'msgErrorDownloadingProdSysCats'],
  }),

  warehouses: listDownload({
    service: 'getWarehousesV4',
    table: warehouses,
    storeError: [1109, 'msgErrorDownloadingWarehouses'],
    requestError: [1110, 'msgErrorDownloadingWarehouses'],
  }),

  caseStatusCodes: statusesWithReasons,

  caseShipmentStatusCodes: listDownload({
    service: 'getCaseShipmentStatusCodes',
    table: caseShipmentStatusCodes,
    storeError: [1204, 'msgErrorDownloadingCaseShipmentStatus'],
    requestError: [1204, 'msgErrorDownloadingCaseShipmentStatus'],
  }),

  kitStatusCodes: listDownload({
    service: 'getKitStatusCodes',
    table: kitStatusCodes,
    storeError: [1100, 'msgErrorDownloadingKitStatus'],
    requestError: [1101, 'msgErrorDownloadingKitStatus'],
  }),

  priceExceptionCodes: listDownload({
    service: 'getPriceExceptionCodesV4',
    table: priceExceptionCodes,
    storeError: [1103, 'msgErrorDownloadingPriceExceptionCodes'],
    requestError: [1104, 'msgErrorDownloadingPriceExceptionCodes'],
  }),

  businessSettings: listDownload({
    service: 'getBusinessSettingsV4',
    table: businessSettings,
    storeError: 'Error Downloading Business Settings',
    requestError: 'Error Downloading Business Settings',
  }),

  coverageReps: listDownload({
    service: 'getCoverageRepsV4',
    table: coverageReps,
    storeError: [2058, 'msgErrorDownloadingCoverageRep'],
    requestError: [2058, 'msgErrorDownloadingCoverageRep'],
  }),

  replenShippingMethods: listDownload({
    service: 'getAllReplenishmentShippingMethodCodesV4',
    table: replenShippingMethods,
    storeError: [1133, 'msgErrorDownloadingReplShipMethods'],
    requestError: [1134, 'msgErrorDownloadingReplShipMethods'],
  }),

  userPreferences: listDownload({
    service: 'getUserPermissionsV4',
    table: userPreferences,
    storeError: [1138, 'msgErrorDownloadingUserPrefs'],
    requestError: [1138, 'msgErrorDownloadingUserPrefs'],
  }),

  shippingMethods: methodsWithLoanerBank,
};
