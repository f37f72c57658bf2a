/** Converts scanned or typed texts into used units of the open case. */
import { failingWith } from '../../core/failures.ts';
import type { NumberedError } from '../../core/NumberedError.ts';
import { readRFID } from '../../core/text.ts';
import { hospitals } from '../../database/lists/hospitals.ts';
import { readItem, withoutSeparators } from '../../external/barcodes.ts';
import type { OpenCase } from '../case/openCase.ts';
import { inTurn } from '../inTurn.ts';
import { inventoryItem } from '../lists/inventoryItem.ts';
import {
  canBeSent,
  type EnteredTexts,
  identify,
  isValidItem,
  type ScannedItem,
  type ScanOutcome,
  scanSettings,
  unknownScannedItem,
} from '../scans/scannedItem.ts';
import { requireNewTag, toUnits } from './addUnits.ts';
import { validateRFIDLocal } from './rfidEntry.ts';
import { insertUsage, type UsageEntry } from './usage.ts';
import { usageChoices } from './usageChoices.ts';

export interface ScanEntry extends EnteredTexts {
  readonly quantity: number;
}

/**
 * Returns the currency of the hospital. If the company has removed the hospital from its list, returns "USD" until the
 * server sends the correct currency.
 */
async function selectCurrency({ userId, record }: OpenCase): Promise<string> {
  const [hospital] = record.hospital.id ? await hospitals.select(userId, record.hospital.id) : [];
  return hospital?.currencyCode || 'USD';
}

interface Checked {
  /** "written" is set before the units are stored, and replaced if they cannot be stored. */
  readonly outcome: ScanOutcome;
  readonly units?: readonly UsageEntry[];
}

interface CheckedEntry extends Checked {
  /** The texts that the user can correct if the units cannot be stored. */
  readonly left: EnteredTexts;
}

async function checkItem(
  openCase: OpenCase,
  entry: ScanEntry,
  entered: ScannedItem,
  others: readonly UsageEntry[],
): Promise<Checked> {
  const places = usageChoices(openCase).addItems;
  const typedRFID = withoutSeparators(entry.rfid);
  const rfid = readRFID(typedRFID) ?? '';
  if (!(rfid ? canBeSent(entered) : isValidItem(entered))) {
    // A text in the field for RFID tags may be no tag.
    return { outcome: { result: 'invalid', item: { ...entered, catalog: entered.catalog || typedRFID } } };
  }
  if (typedRFID && !rfid) throw new Error(`"${typedRFID}" is no RFID.`);
  if (rfid) await requireNewTag(openCase, rfid, others);
  const { item, mismatches } = rfid
    ? await validateRFIDLocal(openCase, rfid, entered, places)
    : { item: entered, mismatches: [] };
  const { catalog, lotCode } = item;
  if (mismatches.length > 0) {
    const left = { catalog, lot: lotCode, rfid: entry.rfid };
    return { outcome: { result: 'refused', errors: mismatches, left } };
  }
  const quantity = rfid ? 1 : entry.quantity;
  const used = { catalog, lotCode, rfid, currencyCode: await selectCurrency(openCase) };
  return {
    outcome: { result: 'written', item: { ...entered, catalog, lotCode } },
    units: await toUnits(openCase, used, places, quantity),
  };
}

const notSaved = [1058, 'msgErrorUsageNotSaved'] as const;

function refusal(error: NumberedError, left: EnteredTexts): ScanOutcome {
  if (error.number === unknownScannedItem) return { result: 'refused', errors: [error] };
  return { result: 'refused', errors: [error], left: error.number === 2033 ? { ...left, rfid: '' } : left };
}

/**
 * True if the user has scanned a catalog number into the field for RFID tags, which keeps the focus after a scan. Only
 * the catalog shows the mistake, because a number such as "700191" could also be a tag.
 */
const isNumberAsTag = async ({ catalog, lot, rfid }: ScanEntry): Promise<boolean> =>
  rfid !== '' && !catalog && !lot && inventoryItem.hasCatalogNumber(withoutSeparators(rfid));

/** `others`: units of earlier entries, which will be stored together with this entry. */
async function check(
  openCase: OpenCase,
  entry: ScanEntry,
  others: readonly UsageEntry[],
): Promise<CheckedEntry> {
  const settings = scanSettings(openCase.settings);
  // If the entry is refused, the user can correct this number and lot, not the scanned barcodes.
  let left = { catalog: entry.catalog, lot: readItem(entry, settings).lot, rfid: entry.rfid };
  try {
    const checked = await failingWith(notSaved, async (): Promise<Checked> => {
      if (await isNumberAsTag(entry)) {
        return { outcome: { result: 'invalid', item: { catalog: entry.rfid, lotCode: '' } } };
      }
      const item = await identify(entry, settings);
      if (!item) {
        return { outcome: { result: 'invalid', item: { catalog: entry.catalog, lotCode: entry.lot } } };
      }
      left = { ...left, catalog: item.catalog, lot: item.lotCode };
      return checkItem(openCase, entry, item, others);
    });
    return { ...checked, left };
  } catch (error) {
    return { outcome: refusal(error as NumberedError, left), left };
  }
}

async function submit(openCase: OpenCase, list: readonly ScanEntry[]): Promise<ScanOutcome[]> {
  const checked: CheckedEntry[] = [];
  const units: UsageEntry[] = [];
  for (const entry of list) {
    const one = await check(openCase, entry, units);
    checked.push(one);
    units.push(...(one.units ?? []));
  }
  try {
    if (units.length > 0) await failingWith(notSaved, () => insertUsage(openCase, ...units));
    return checked.map(({ outcome }) => outcome);
  } catch (error) {
    return checked.map(({ outcome, left }) =>
      outcome.result === 'written' ? refusal(error as NumberedError, left) : outcome,
    );
  }
}

const entries = inTurn();

export const scansSettled = entries.settled;

/**
 * Stores all accepted entries of the list, or none if storing fails. Lists are processed in the order of the calls.
 * Never rejects.
 */
export const submitScans = (openCase: OpenCase, list: readonly ScanEntry[]): Promise<ScanOutcome[]> =>
  entries.add(() => submit(openCase, list));

export async function submitScan(openCase: OpenCase, entry: ScanEntry): Promise<ScanOutcome> {
  const [outcome] = await submitScans(openCase, [entry]);
  return outcome as ScanOutcome;
}
