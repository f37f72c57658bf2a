/**
 * The lists that can be downloaded, in the order of the download. If you add a list, also add:
 *
 * - its count on this device, in `bl/settings/settings.ts`
 * - its row on the local data page, in `ui/sync/localDataRows.ts`
 * - its count on the server, in `compareCounts.ts` and `synchronization/services.ts`. Without this count, the list is
 *   downloaded whenever the page opens.
 */
import type { Download } from '../../synchronization/download.ts';
import { catalogDownloads } from '../../synchronization/lists/catalogDownload.ts';
import { referenceDownloads as lists } from '../../synchronization/lists/referenceDownloads.ts';
import type { UserSettings } from '../settings/settings.ts';
import { composedDownloads } from './composedDownloads.ts';

interface DownloadItem {
  /** The id of the list, and of its row on the local data page. */
  readonly id: string;
  readonly download: Download;
  /** The fields with the number of entries on this device and on the server. Undefined if the list is not counted. */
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

/** A download is complete only if these lists, which the user needs for work, are complete. */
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
