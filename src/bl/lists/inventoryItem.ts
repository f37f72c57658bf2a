/** Finds items in the catalog of the signed-in user. */
import { inventoryItem as table } from '../../database/lists/inventoryItem.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { catalogDownloads } from '../../synchronization/lists/catalogDownload.ts';

const user = () => currentSession.select().userId;

export const inventoryItem = {
  ...catalogDownloads,
  deleteItems: table.deleteItems,
  deleteGtins: table.deleteGtins,

  /** Returns null if the catalog does not contain the GTIN. */
  findCatalogNumber: (gtin: string) => table.findCatalogNumber(user(), gtin),

  hasCatalogNumber: (catNum: string) => table.hasCatalogNumber(user(), catNum),

  /** False if no catalog has been downloaded yet. */
  lacksCatalogNumber: (catNum: string) => table.lacksCatalogNumber(user(), catNum),

  findWithDashes: (printed: string) => table.findWithDashes(user(), printed),

  /** `ids` is a text such as "12,15". Returns null if there are no items with these ids. */
  getByIds: (ids: string) => table.getByIds(ids, user()),

  /** Returns null after the last page. Pages are counted from 0. */
  getPage: (cat: string, desc: string, page: number, size: number) =>
    table.getPage(user(), cat, desc, page, size),

  /** Like `getPage`, but returns only items that the user can request for a case. */
  getPageNoCapItem: (cat: string, desc: string, page: number, size: number) =>
    table.getPageNoCapItem(user(), cat, desc, page, size),

  getCount: () => table.count(user()),
};
