/**
 * What the download list can fetch, in the order in which it fetches it. A new list also has its count in
 * `bl/settings/settings.ts`, and its row in `ui/sync/localDataRows.ts`. The server counts only what it is asked for, in
 * `compareCounts.ts` and `synchronization/services.ts`: without an answer, a list is downloaded at every visit.
 */
import type { Download } from '../../synchronization/download.ts';
import { catalogDownloads } from '../../synchronization/lists/catalogDownload.ts';
import { referenceDownloads as lists } from '../../synchronization/lists/referenceDownloads.ts';
import type { UserSettings } from '../settings/settings.ts';
import { composedDownloads } from './composedDownloads.ts';

interface DownloadItem {
  /** Also that of its row on the page. */
  readonly id: string;
  readonly download: Download;
  /** The fields that hold the device's count and the server's; without them nobody can tell what is missing. */
  readonly counts?: { readonly local: keyof UserSettings; readonly server: string };
}

const counted = (
  id: string,
  download: Download,
  local: keyof UserSettings,
  server: string = local,
): DownloadItem => ({ id, download, counts: { local, server } });

export const downloadItems: readonly DownloadItem[] = [
  counted('downloadItemProductSystemCategories', lists.prodSystemCats, 'prodSystemCats', 'prodSysCats'),
  counted('downloadItemProductSystems', lists.productSystems, 'productSystems'),
  counted('downloadItemCaseStatusCodes', lists.caseStatusCodes, 'caseStatusCodes', 'caseStatuses'),
  counted(
    'downloadItemCaseShipmentStatusCodes',
    lists.caseShipmentStatusCodes,
    'caseShipmentStatusCodes',
    'caseShipmentStatuses',
  ),
  counted('downloadItemKitStatusCodes', lists.kitStatusCodes, 'kitStatusCodes', 'kitStatuses'),
  counted('downloadItemPriceExceptionCodes', lists.priceExceptionCodes, 'priceExceptionCodes'),
  counted('downloadItemBusinessSettings', lists.businessSettings, 'businessSettings'),
  counted('downloadItemWarehouseAddress', lists.addresses, 'warehouseAddresses', 'addresses'),
  counted('downloadItemWarehouses', lists.warehouses, 'warehouses'),
  counted('downloadItemSalesReps', lists.salesReps, 'salesReps'),
  counted('downloadItemHospitals', lists.hospitals, 'hospitals'),
  counted('downloadItemPhysicians', lists.physicians, 'physicians'),
  counted('downloadItemProcedures', lists.getProceduresSalesRep, 'procedures'),
  counted('downloadItemCases', composedDownloads.cases, 'cases'),
  counted('downloadItemKits', composedDownloads.kits, 'kits'),
  counted('downloadItemCatalog', catalogDownloads.downloadInventoryItems, 'inventoryItems', 'catalog'),
  counted('downloadItemGtins', catalogDownloads.downloadGtins, 'gtinToInventoryItems', 'gtins'),
  { id: 'downloadItemManufacturerInfo', download: composedDownloads.manufacturerInfo },
  counted('downloadItemReplenShipMethods', lists.replenShippingMethods, 'replShipMethods'),
  counted('downloadItemShipMethods', lists.shippingMethods, 'shipMethods', 'shippingMethods'),
  counted('downloadItemCoverageReps', lists.coverageReps, 'coverageReps'),
  { id: 'downloadLanguage', download: composedDownloads.language },
  { id: 'downloadItemUserPreferences', download: lists.userPreferences },
];

/** What a user cannot work without. The device is up to date only when all of these agree with the server. */
export const decisiveItems: readonly string[] = [
  'downloadItemCatalog',
  'downloadItemCases',
  'downloadItemKits',
  'downloadItemProductSystems',
  'downloadItemPhysicians',
  'downloadItemGtins',
  'downloadItemReplenShipMethods',
  'downloadItemShipMethods',
  'downloadItemCoverageReps',
  'downloadItemProcedures',
];
