/** From the texts that were scanned or typed to used units of the open case. */
import { buildSettings } from '../../core/buildSettings.ts';
import { failingWith } from '../../core/failures.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { cleanCSV, readRFID } from '../../core/text.ts';
import { hospitals } from '../../database/lists/hospitals.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import {
  namesItem,
  parseAllBarcodes,
  readLot,
  readScan,
  type ScanSettings,
} from '../../external/barcodes.ts';
import type { OpenCase } from '../case/openCase.ts';
import { inventoryItem } from '../lists/inventoryItem.ts';
import { addUnits, requireNewTag } from './addUnits.ts';
import { type EnteredItem, validateRFIDLocal } from './rfidEntry.ts';
import { usageChoices } from './usageChoices.ts';

/** As the fields of the scan page hold it. */
export interface ScanEntry {
  readonly catalog: string;
  readonly lot: string;
  readonly rfid: string;
  readonly quantity: number;
}

/** With every refusal comes what the user can mend; nothing when there is nothing to mend. */
export type ScanOutcome =
  | { readonly result: 'written'; readonly item: EnteredItem }
  | { readonly result: 'invalid'; readonly item: EnteredItem; readonly left?: ScanEntry }
  | { readonly result: 'refused'; readonly errors: readonly NumberedError[]; readonly left?: ScanEntry };

const longestCode = 20;

function scanSettings({ settings }: OpenCase): ScanSettings {
  const { gs1AI2s, gs1AI3s, useSerialNumberAsLotCode } = settings;
  const isModified = cleanCSV(buildSettings.modification001Customers).includes(
    currentSession.select().customer,
  );
  return { gs1AI2s, gs1AI3s, useSerialNumberAsLotCode, modification: isModified ? 1 : 0 };
}

/** A scan that says which item it is, not only its lot. */
export const isItem = (openCase: OpenCase, text: string): boolean => namesItem(text, scanSettings(openCase));

/** A scan that lacks the lot waits for the next one. */
export function isWholeItem(openCase: OpenCase, text: string): boolean {
  const scan = readScan(text, scanSettings(openCase));
  return scan.kind === 'combined' || (scan.kind !== 'text' && scan.lot !== '');
}

async function findCatalogNumber(gtin: string): Promise<string> {
  const item = await inventoryItem.findCatalogNumber(gtin);
  if (!item) throw new NumberedError(2022, message('msgScannedItemNotInDatabase'));
  return item.catNum;
}

/** The number of a scanned item that waits for its lot, as the catalog has it. Rejects when the catalog lacks it. */
export async function findWaitingItem(openCase: OpenCase, text: string): Promise<string | undefined> {
  const scan = readScan(text, scanSettings(openCase));
  return scan.kind === 'GTIN' ? findCatalogNumber(scan.gtin) : undefined;
}

async function identify(openCase: OpenCase, { catalog, lot }: ScanEntry): Promise<EnteredItem> {
  const settings = scanSettings(openCase);
  const scan = readScan(catalog, settings);
  if (scan.kind === 'GTIN') {
    return { catalog: await findCatalogNumber(scan.gtin), lotCode: readLot(lot, settings) || scan.lot };
  }
  const [number, lotCode] = parseAllBarcodes(catalog, lot, settings);
  return { catalog: number.trim(), lotCode: lotCode.trim() };
}

/** Of the hospital, in whose money the case is priced. */
async function selectCurrency({ userId, record }: OpenCase): Promise<string> {
  const [hospital] = record.hospital.id ? await hospitals.select(userId, record.hospital.id) : [];
  if (!hospital?.currencyCode)
    throw new Error(`The currency of hospital ${record.hospital.id} is not known.`);
  return hospital.currencyCode;
}

/** Where the lot should be stands the next item, whose lot would be taken for that of the first. */
function isNextItem(openCase: OpenCase, { catalog, lot }: ScanEntry): boolean {
  const settings = scanSettings(openCase);
  const [first, second] = [readScan(catalog, settings), readScan(lot, settings)];
  const isSame = first.kind === 'GTIN' && second.kind === 'GTIN' && first.gtin === second.gtin;
  return !isSame && namesItem(lot, settings);
}

async function submit(openCase: OpenCase, entry: ScanEntry): Promise<ScanOutcome> {
  const places = usageChoices(openCase).addItems;
  if (isNextItem(openCase, entry)) {
    return { result: 'invalid', item: { catalog: entry.lot, lotCode: '' }, left: { ...entry, lot: '' } };
  }
  const entered = await identify(openCase, entry);
  const typedRFID = entry.rfid.trim();
  const rfid = readRFID(typedRFID) ?? '';
  const isValid = [entered.catalog, entered.lotCode].every(({ length }) => length <= longestCode);
  if (!rfid && !(entered.catalog && isValid)) return { result: 'invalid', item: entered };
  if (typedRFID && !rfid) throw new Error(`"${typedRFID}" is no RFID.`);
  if (rfid) await requireNewTag(openCase, rfid);
  const { item, mismatches } = rfid
    ? await validateRFIDLocal(openCase, rfid, entered, places)
    : { item: entered, mismatches: [] };
  if (mismatches.length > 0) {
    const left = { ...entry, catalog: item.catalog, lot: item.lotCode };
    return { result: 'refused', errors: mismatches, left };
  }
  const currencyCode = await selectCurrency(openCase);
  await addUnits(openCase, { ...item, rfid, currencyCode }, places, rfid ? 1 : entry.quantity);
  return { result: 'written', item };
}

function refusal(error: NumberedError, entry: ScanEntry): ScanOutcome {
  const errors = [error];
  if (error.number === 2022) return { result: 'refused', errors };
  return { result: 'refused', errors, left: error.number === 2033 ? { ...entry, rfid: '' } : entry };
}

let submitting: Promise<unknown> = Promise.resolve();

/** Resolves when every entry that was made has been stored, or refused. */
export async function scansSettled(): Promise<void> {
  await submitting;
}

/** Entries are worked off in the order in which they were made, however fast they come. Never rejects. */
export function submitScan(openCase: OpenCase, entry: ScanEntry): Promise<ScanOutcome> {
  const turn = submitting.then(() =>
    failingWith([1058, 'msgErrorUsageNotSaved'], () => submit(openCase, entry)).catch(
      (error: NumberedError) => refusal(error, entry),
    ),
  );
  submitting = turn;
  return turn;
}
