/** Converts the server's usage lines into rows of the usage table, and into packed texts for the full case row. */
import { unpackRecords } from '../../core/packedTexts.ts';
import type { DownloadedUsage } from '../../database/usage/usage.ts';
import type { UsageReply } from '../case/caseReply.ts';

const externalFields = [
  'id',
  'catalog',
  'lotCode',
  'description',
  'shipTo',
  'externalInventoryLoc',
  'unitListPrice',
  'unitActualPrice',
  'priceException',
  'notes',
  'replShipMethod',
  'currencyCode',
] as const satisfies readonly (keyof UsageReply)[];

const usedFields = [
  'inventoryPartId',
  'inventoryLoc',
  'shipTo',
  'unitListPrice',
  'unitActualPrice',
  'priceException',
  'notes',
  'replShipMethod',
  'currencyCode',
  'description',
] as const satisfies readonly (keyof UsageReply)[];

/** Returns the price with two decimals, because prices are compared as texts. */
const price = (value: unknown) => (Number(value) || 0).toFixed(2);

function packLines(lines: readonly UsageReply[], fields: readonly (keyof UsageReply)[]): string {
  return lines.map((line) => fields.map((field) => String(line[field] ?? null)).join('||')).join(',');
}

function withDefaults(line: UsageReply): UsageReply {
  const replShipMethod = line.replShipMethod || '0';
  const complete: UsageReply = {
    ...line,
    replShipMethod,
    unitListPrice: price(line.unitListPrice),
    unitActualPrice: price(line.unitActualPrice),
    priceException: line.priceException || 0,
  };
  if (line.usageTypeId !== 2 && line.usageTypeId !== 3) return complete;
  return {
    ...complete,
    quantity: 1,
    externalQuantity: 1,
    externalInventoryLoc: line.inventoryLoc,
    warehouseId: replShipMethod,
    externalWarehouseId: replShipMethod,
    total: null,
    kitItemId: line.usageTypeId === 2 ? '' : line.kitItemId,
  };
}

const item = (catalog: unknown, lotCode: unknown) => `${catalog ?? ''}||${lotCode ?? ''}`;

/** `kitItems`: all items in the kits of the case, as one packed text. Lines for other items lose their `kitItemId`. */
export function mapUsage(lines: readonly UsageReply[], kitItems: string | null) {
  const inKits = new Set(unpackRecords(kitItems, ',').map(([, catalog, lotCode]) => item(catalog, lotCode)));
  const complete = lines.map(withDefaults);
  const rows = complete.map((line): DownloadedUsage => {
    const isLinked = line.usageTypeId !== 1 || inKits.has(item(line.catalog, line.lotCode));
    return isLinked ? line : { ...line, kitItemId: '', externalQuantity: line.quantity };
  });
  const ofKits = complete.filter(({ usageTypeId }) => usageTypeId === 1);
  return {
    rows,
    externalItems: packLines(complete, externalFields),
    usedItems: packLines(ofKits, usedFields),
  };
}
