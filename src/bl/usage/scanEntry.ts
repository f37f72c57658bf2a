/** From the texts that were scanned or typed to used units of the open case. */
import { failingWith } from '../../core/failures.ts';
import type { NumberedError } from '../../core/NumberedError.ts';
import { readRFID } from '../../core/text.ts';
import { hospitals } from '../../database/lists/hospitals.ts';
import { readItem, withoutSeparators } from '../../external/barcodes.ts';
import type { OpenCase } from '../case/openCase.ts';
import { inTurn } from '../scans/inTurn.ts';
import {
  canBeSent,
  type EnteredTexts,
  identify,
  isValidItem,
  type ScannedItem,
  type ScanOutcome,
  scanSettings,
} from '../scans/scannedItem.ts';
import { addUnits, requireNewTag } from './addUnits.ts';
import { validateRFIDLocal } from './rfidEntry.ts';
import { usageChoices } from './usageChoices.ts';

export interface ScanEntry extends EnteredTexts {
  readonly quantity: number;
}

/** Of the hospital, in whose money the case is priced. */
async function selectCurrency({ userId, record }: OpenCase): Promise<string> {
  const [hospital] = record.hospital.id ? await hospitals.select(userId, record.hospital.id) : [];
  if (!hospital?.currencyCode)
    throw new Error(`The currency of hospital ${record.hospital.id} is not known.`);
  return hospital.currencyCode;
}

async function store(openCase: OpenCase, entry: ScanEntry, entered: ScannedItem): Promise<ScanOutcome> {
  const places = usageChoices(openCase).addItems;
  const typedRFID = withoutSeparators(entry.rfid);
  const rfid = readRFID(typedRFID) ?? '';
  if (!(rfid ? canBeSent(entered) : isValidItem(entered))) return { result: 'invalid', item: entered };
  if (typedRFID && !rfid) throw new Error(`"${typedRFID}" is no RFID.`);
  if (rfid) await requireNewTag(openCase, rfid);
  const { item, mismatches } = rfid
    ? await validateRFIDLocal(openCase, rfid, entered, places)
    : { item: entered, mismatches: [] };
  const { catalog, lotCode } = item;
  if (mismatches.length > 0) {
    return { result: 'refused', errors: mismatches, left: { catalog, lot: lotCode, rfid: entry.rfid } };
  }
  const quantity = rfid ? 1 : entry.quantity;
  await addUnits(
    openCase,
    { catalog, lotCode, rfid, currencyCode: await selectCurrency(openCase) },
    places,
    quantity,
  );
  return { result: 'written', item: { ...entered, catalog, lotCode }, quantity };
}

async function submit(openCase: OpenCase, entry: ScanEntry): Promise<ScanOutcome> {
  const settings = scanSettings(openCase.settings);
  // Taken apart once only: what comes back to the user is the item, not its barcodes.
  let left = { catalog: entry.catalog, lot: readItem(entry, settings).lot, rfid: entry.rfid };
  try {
    return await failingWith([1058, 'msgErrorUsageNotSaved'], async () => {
      const item = await identify(entry, settings);
      if (!item) return { result: 'invalid', item: { catalog: entry.catalog, lotCode: entry.lot } };
      left = { ...left, catalog: item.catalog, lot: item.lotCode };
      return store(openCase, entry, item);
    });
  } catch (thrown) {
    const error = thrown as NumberedError;
    if (error.number === 2022) return { result: 'refused', errors: [error] };
    return {
      result: 'refused',
      errors: [error],
      left: error.number === 2033 ? { ...left, rfid: '' } : left,
    };
  }
}

const entries = inTurn();

/** Resolves when every entry that was made has been stored, or refused. */
export const scansSettled = entries.settled;

/** Entries are worked off in the order in which they were made, however fast they come. Never rejects. */
export const submitScan = (openCase: OpenCase, entry: ScanEntry): Promise<ScanOutcome> =>
  entries.add(() => submit(openCase, entry));
