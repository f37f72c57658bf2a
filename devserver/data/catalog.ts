/** The catalog: all sizes of all parts, then loose items until the catalog is large enough, and all GTINs. */
import { categories } from './products.ts';

export interface CatalogItem {
  readonly id: number;
  readonly catNum: string;
  readonly description: string;
  readonly price: number;
  readonly capItem: 0 | 1;
  readonly companyId: number;
  readonly categoryName: string;
  /** 0 for items that do not belong to a product system. */
  readonly productSystemId: number;
}

function systemItems(): Omit<CatalogItem, 'id'>[] {
  return categories.flatMap((category) =>
    category.systems.flatMap((system) =>
      category.parts.flatMap((part) =>
        part.sizes.map((size, index) => ({
          catNum: `${system.code}-${part.code}${String(index + 1).padStart(2, '0')}`,
          description: `${part.name} ${size}`,
          price: part.price,
          capItem: 0 as const,
          companyId: category.companyId,
          categoryName: category.name,
          productSystemId: system.id,
        })),
      ),
    ),
  );
}

const looseNames = [
  'Bone cement with antibiotic, 40 g, batch',
  'Saw blade, 19 mm x 90 mm x 1.27 mm, no.',
  "Surgeon's hood, disposable, pack",
  'Guide wire, 2.0 mm x 230 mm, threaded "trocar" tip, type',
  'Cannulated screw, 6.5 mm, partially threaded, length',
  'Cerclage cable with crimp, titanium, model',
];

/** Creates an item whose catalog number consists of digits only. Other items have letters in their numbers. */
function looseItem(index: number): Omit<CatalogItem, 'id'> {
  const capItem = index % 10 === 9 ? 1 : 0;
  return {
    catNum: String(700001 + index),
    description: `${looseNames[index % looseNames.length]} ${1 + Math.floor(index / looseNames.length)}`,
    price: 12.5 + (index % 400) * 2.25,
    capItem,
    companyId: index % 2 ? 83 : 9,
    categoryName: 'Loose items',
    productSystemId: 0,
  };
}

export function createCatalog(size: number): CatalogItem[] {
  const items = systemItems();
  for (let index = 0; items.length < size; index += 1) items.push(looseItem(index));
  return items.map((item, index) => ({ id: 10001 + index, ...item }));
}

/** Creates a GTIN that begins with 02. Such numbers are only used inside of companies, so no real product has them. */
export function createGtin(serial: number): string {
  const digits = `02${String(serial).padStart(11, '0')}`;
  let sum = 0;
  for (let index = 0; index < digits.length; index += 1) sum += Number(digits[index]) * (index % 2 ? 1 : 3);
  return digits + ((10 - (sum % 10)) % 10);
}

export interface GtinEntry {
  gtin: string;
  inventoryItemId: number;
}

/** Each item has a GTIN. Every twentieth item has a second one, for a box of ten. */
export function createGtins(catalog: readonly CatalogItem[]): GtinEntry[] {
  return catalog.flatMap(({ id }, index) => {
    const single = { gtin: createGtin(id), inventoryItemId: id };
    return index % 20 ? [single] : [single, { gtin: createGtin(1_000_000 + id), inventoryItemId: id }];
  });
}
