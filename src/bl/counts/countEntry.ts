/** Creates a counted unit from the texts that were scanned or typed. */
import { failingWith } from '../../core/failures.ts';
import type { NumberedError } from '../../core/NumberedError.ts';
import type { ScannedUnit } from '../../database/counts/inventoryCountWarehouse.ts';
import { readItem } from '../../external/barcodes.ts';
import { inTurn } from '../inTurn.ts';
import {
  asPrinted,
  type EnteredTexts,
  identify,
  isValidItem,
  type ScanOutcome,
  scanSettings,
  unknownItem,
} from '../scans/scannedItem.ts';
import { app } from '../settings/app.ts';

export const countSettings = () => scanSettings(app.customerSettings);

type Save = (unit: ScannedUnit) => Promise<void>;

async function store(entry: EnteredTexts, save: Save): Promise<ScanOutcome> {
  const item = await identify(entry, countSettings(), unknownItem);
  if (!item) return { result: 'invalid', item: { catalog: entry.catalog, lotCode: entry.lot } };
  if (!isValidItem(item)) return { result: 'invalid', item };
  await save({
    articleNumber: item.gtin,
    catalog: item.catalog.toUpperCase(),
    lotCode: item.lotCode.toUpperCase(),
    expirationDate: item.expirationDate,
  });
  return { result: 'written', item };
}

async function submit(entry: EnteredTexts, save: Save): Promise<ScanOutcome> {
  try {
    return await failingWith([1043, 'msgErrorSavingEntry'], () => store(entry, save));
  } catch (thrown) {
    const error = thrown as NumberedError;
    if (error.number === unknownItem) return { result: 'refused', errors: [error] };
    // Show the whole barcode in the catalog field, because the barcode can also contain the GTIN and the expiry date.
    const texts = await asPrinted(entry, countSettings()).catch(() => entry);
    const { lot } = readItem(texts, countSettings());
    return { result: 'refused', errors: [error], left: { catalog: entry.catalog, lot, rfid: '' } };
  }
}

const entries = inTurn();

/** Stores the units in the order of the scans. Never rejects. */
export const submitCount = (entry: EnteredTexts, save: Save): Promise<ScanOutcome> =>
  entries.add(() => submit(entry, save));

export const allSubmitted = (): Promise<void> => entries.settled();
