/** The signed-in user's catalog, as pickers and scans look things up in it. */
import { inventoryItem as table } from '../../database/lists/inventoryItem.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { catalogDownloads } from '../../synchronization/lists/catalogDownload.ts';

const user = () => currentSession.select().userId;

export const inventoryItem = {
  ...catalogDownloads,
  deleteItems: table.deleteItems,
  deleteGtins: table.deleteGtins,

  /** Null when the GTIN or its item is not stored. */
  findCatalogNumber: (gtin: string) => table.findCatalogNumber(user(), gtin),

  hasCatalogNumber: (catNum: string) => table.hasCatalogNumber(user(), catNum),

  /** False also while no catalog is loaded. */
  lacksCatalogNumber: (catNum: string) => table.lacksCatalogNumber(user(), catNum),

  findWithDashes: (printed: string) => table.findWithDashes(user(), printed),

  /** `ids` is a text of ids joined by ",". Null when there is none of them. */
  getByIds: (ids: string) => table.getByIds(ids, user()),

  /** Pages count from 0; one past the end is null. */
  getPage: (cat: string, desc: string, page: number, size: number) =>
    table.getPage(user(), cat, desc, page, size),

  /** Only what can be requested for a case. */
  getPageNoCapItem: (cat: string, desc: string, page: number, size: number) =>
    table.getPageNoCapItem(user(), cat, desc, page, size),

  getCount: () => table.count(user()),
};
