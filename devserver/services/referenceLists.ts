/** Services that send the lists that the app stores: settings, people, places, products and codes. */
import { createBusinessSettings } from '../data/branches.ts';
import * as codes from '../data/codes.ts';
import { coverageRepRecords, salesRepRecords } from '../data/people.ts';
import { physicianEntries } from '../data/physicians.ts';
import { addressRecords, hospitalRecords, warehouseRecords } from '../data/places.ts';
import { currencyCode, procedureRecords, productCategories, productSystems } from '../data/products.ts';
import type { Parameters, Services } from './service.ts';

const batchSize = 5000;

/** Returns the batch that the request asks for. Batches are counted from 1. */
export function takeBatch<T>(list: readonly T[], parameters: Parameters): { hasMore: boolean; members: T[] } {
  // A missing batch number reads as 0 and is raised to 1, so the request gets the first batch.
  // Batch 3 of 12000 entries ends at 15000: `slice` returns the last 2000, and `hasMore` is false.
  // A list of exactly 5000 entries has no second batch, and a batch after the end is empty.
  const end = Math.max(1, parameters.number('batchNumber')) * batchSize;
  return { hasMore: end < list.length, members: list.slice(end - batchSize, end) };
}

/** Encodes a text like a field of an HTML form: "Bone screw" becomes "Bone+screw". */
function formEncode(text: string): string {
  // With an empty name, the encoded pair is "=Bone+screw", and `slice` removes the "=". Other
  // special characters become percent codes.
  return new URLSearchParams([['', text]]).toString().slice(1);
}

const settingsLists: Services = {
  getSettingsMultiBranchV4: (_parameters, { sample }) => sample.branchSettings,
  getDefaultManufacturerV4(parameters, { sample }) {
    // An unknown customer gives an empty object instead of an error, and so receives the default
    // settings.
    const { hasCompanyPOs } = sample.customers.get(parameters.text('customer')) ?? {};
    // Builds a new object, because changing `sample.defaultManufacturer` itself would switch the
    // setting on for all customers. Spreading an undefined or false value adds no field.
    return { ...sample.defaultManufacturer, ...(hasCompanyPOs && { businessUnitIOEnabled: true }) };
  },
  getAllManufacturerRevisedChoiceCodesV4: () => codes.revisedChoices,
  getBusinessSettingsV4: () => createBusinessSettings(),
  getUserPermissionsV4: () => codes.userPermissions,
};

/**
 * The lists of sales reps, addresses and warehouses are built from the users and hospitals at each
 * request. `getDownloadCountsV4` calls the same functions, so a change in them affects the list
 * and its count together.
 */
const peopleAndPlaces: Services = {
  getSalesRepsV4: (_parameters, { sample }) =>
    salesRepRecords(sample.users, sample.hospitals, sample.physicians),
  getCoverageRepsV4: (_parameters, { sample }) => coverageRepRecords(sample.users),
  getHospitalsV4: (_parameters, { sample }) => hospitalRecords(sample.hospitals),
  getPhysiciansNewV4: (_parameters, { sample }) =>
    physicianEntries(sample.physicians, sample.preferenceCards),
  getProceduresSalesRepV4: () => procedureRecords,
  getAddressesV4: (_parameters, { sample }) => addressRecords(sample.users, sample.hospitals),
  getWarehousesV4: (_parameters, { sample }) => warehouseRecords(sample.users, sample.hospitals),
};

const products: Services = {
  getProductSystemsV4: () => productSystems,
  getProdSystemCatsV4: () => productCategories,

  // Sends the catalog in batches, so the app must ask again with the next `batchNumber` while
  // `hasMore` is true. The description is form encoded, unlike the other texts of an item. An item
  // without a product system is sent as "LOOSE".
  getUserCatalogV4(parameters, { sample }) {
    const { hasMore, members } = takeBatch(sample.catalog, parameters);
    return {
      hasMore,
      masterPartsFileWSes: members.map((item) => ({
        id: item.id,
        catNum: item.catNum,
        lstpc: item.price,
        capItem: item.capItem,
        description: formEncode(item.description),
        currencyCode,
        businessUnitId: item.companyId,
        ptype: item.productSystemId ? 'IMPLANT' : 'LOOSE',
        categoryDescription: item.categoryName,
        mkDiv: String(item.companyId),
        mkDivDescription: item.companyId === 9 ? 'Joints' : 'Trauma',
      })),
    };
  },

  // Has its own batches, independent of those of the catalog: both lists start at batch 1 and can
  // end at different numbers.
  getUserCatalogGtinsV4(parameters, { sample }) {
    const { hasMore, members } = takeBatch(sample.gtins, parameters);
    return { hasMore, gtinWSes: members };
  },
};

/**
 * These lists are the same for every user and request. The exception codes must keep their
 * `branchId` and `type`, by which `contractPriceText` chooses the code to propose.
 */
const codeLists: Services = {
  getCaseStatusCodes: () => codes.caseStatusCodes,
  getCaseCancelTypes: () => codes.caseCancelTypes,
  getCaseShipmentStatusCodes: () => codes.caseShipmentStatusCodes,
  getKitStatusCodes: () => codes.kitStatusCodes,
  getPriceExceptionCodesV4: () => codes.priceExceptionCodes,
  getAllReplenishmentShippingMethodCodesV4: () => codes.replenishmentMethods,
  getShippingMethodsV4: () => codes.shippingMethods,
  getLoanerBankShippingMethods: () => codes.loanerBankShippingMethods,
};

/**
 * The keys are the names of the services. They must be unique across the four groups, because a
 * later group would silently replace a service of the same name.
 */
export const referenceListServices: Services = {
  ...settingsLists,
  ...peopleAndPlaces,
  ...products,
  ...codeLists,
};
