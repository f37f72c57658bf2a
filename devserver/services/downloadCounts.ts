/** Returns the number of records in each list. The app counts its stored rows by the same rules. */
import { createBusinessSettings } from '../data/branches.ts';
import * as codes from '../data/codes.ts';
import { coverageRepRecords, salesRepRecords } from '../data/people.ts';
import { addressRecords, warehouseRecords } from '../data/places.ts';
import { procedureRecords, productCategories, productSystems } from '../data/products.ts';
import { findCases } from './caseDownload.ts';
import type { Services } from './service.ts';

/** Returns how many records differ in at least one of these fields. */
function countDifferent<T>(records: readonly T[], ...fields: (keyof T)[]): number {
  // The chosen fields of a record are joined to one key, and the set keeps each key once. With the
  // fields `id` and `branchId`, the records 7/1, 7/2 and 7/1 give the keys "7,1", "7,2" and "7,1",
  // so the result is 2.
  return new Set(records.map((record) => fields.map((field) => record[field]).join())).size;
}

export const downloadCountServices: Services = {
  getDownloadCountsV4(parameters, { sample, user }) {
    const { users, hospitals, physicians, catalog, gtins } = sample;
    // Only the counts of cases, kits and kit items depend on the rep and the dates of the request.
    // The other lists are counted in full.
    const cases = findCases(
      sample,
      user,
      parameters.text('salesRepId'),
      parameters.text('startDate'),
      parameters.text('endDate'),
    );
    const kits = cases.flatMap((surgicalCase) => surgicalCase.kits);
    // The names here are both the fields of the answer and the keys of `sample.countErrors`, so
    // renaming one affects both. Lists counted by `length` include duplicates, while the others
    // count records that share the chosen fields once. A warehouse, for example, counts again when
    // only its addresses differ.
    const counts = {
      prodSysCats: countDifferent(productCategories, 'id'),
      productSystems: countDifferent(productSystems, 'id'),
      hospitals: countDifferent(hospitals, 'id'),
      physicians: countDifferent(physicians, 'id'),
      procedures: countDifferent(procedureRecords, 'id'),
      caseStatuses: countDifferent(codes.caseStatusCodes, 'id'),
      caseShipmentStatuses: countDifferent(codes.caseShipmentStatusCodes, 'id'),
      kitStatuses: countDifferent(codes.kitStatusCodes, 'id'),
      replShipMethods: countDifferent(codes.replenishmentMethods, 'id'),
      catalog: catalog.length,
      salesReps: countDifferent(salesRepRecords(users, hospitals, physicians), 'salesRepID', 'branchId'),
      addresses: countDifferent(addressRecords(users, hospitals), 'id', 'branchId', 'salesRepId'),
      warehouses: countDifferent(
        warehouseRecords(users, hospitals),
        'id',
        'branchId',
        'salesRepId',
        'replAddresses',
        'shipAddresses',
      ),
      businessSettings: countDifferent(createBusinessSettings(), 'id', 'emailId'),
      shippingMethods: countDifferent(codes.shippingMethods, 'id', 'branchId'),
      priceExceptionCodes: codes.priceExceptionCodes.length,
      coverageReps: coverageRepRecords(users).length,
      gtins: gtins.length,
      cases: cases.length,
      kits: countDifferent(kits, 'id'),
      kitItems: countDifferent(
        kits.flatMap((kit) => kit.items),
        'id',
      ),
    };
    // Adds the deviation that the sample holds for a field, so that a count can differ on purpose
    // from the list that is sent. A count of 12 with an entry of -1 becomes 11. Fields without an
    // entry stay exact.
    return Object.fromEntries(
      Object.entries(counts).map(([field, count]) => [field, count + (sample.countErrors.get(field) ?? 0)]),
    );
  },
};
