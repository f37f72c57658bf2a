/** The stock of a location: loose items, and the kits of cases that are stored there. */
import { Random } from './random.ts';
import type { Sample } from './sample.ts';

interface StockLine {
  readonly catNum: string;
  readonly description: string;
  readonly listPrice: number;
  readonly businessUnitId: number;
  readonly qty: number;
  readonly lotCode: string;
  readonly kitName: string;
  readonly rfid: string;
}

/** A location has a tenth of the catalog. Even in the small company, some locations then need several batches. */
const shareOfCatalog = 10;

/** Returns the stock of a location. The id is the seed, so that the stock of a location is always the same. */
export function stockOf(warehouseId: number, { catalog, cases }: Sample): StockLine[] {
  const random = new Random(warehouseId);
  const loose = random.some(catalog, Math.ceil(catalog.length / shareOfCatalog)).map((item) => ({
    catNum: item.catNum,
    description: item.description,
    listPrice: item.price,
    businessUnitId: item.companyId,
    qty: random.integer(1, 6),
    lotCode: `S${item.id}`,
    kitName: '',
    rfid: '',
  }));
  const kits = [...cases.values()].flatMap((surgicalCase) => surgicalCase.kits);
  const inKits = kits
    .filter((kit) => kit.locationId === warehouseId)
    .flatMap((kit) =>
      kit.items.map(({ item, lotCode, rfid }) => ({
        catNum: item.catNum,
        description: item.description,
        listPrice: item.price,
        businessUnitId: item.companyId,
        qty: 1,
        lotCode,
        kitName: kit.name,
        rfid,
      })),
    );
  return [...loose, ...inKits];
}
