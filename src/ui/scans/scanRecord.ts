/** What the fields for scans hold, and what of it belongs to one entry. */
import type { EnteredTexts } from '../../bl/scans/scannedItem.ts';
import { message } from '../../core/messages.ts';
import type { ItemTexts } from '../../external/barcodes.ts';
import type { Answer } from './answers.ts';

export interface ScanRecord {
  readonly texts: EnteredTexts;
  /** What the page itself has written into the fields. The scanner types on behind it. */
  readonly written: EnteredTexts;
  /** The scan whose lot is still to come. The catalog field shows the number for which it stands. */
  readonly waiting: string | undefined;
  readonly answers: readonly Answer[];
}

export const noItem: ItemTexts = { catalog: '', lot: '' };
export const noTexts: EnteredTexts = { ...noItem, rfid: '' };
export const emptyFields = { texts: noTexts, written: noTexts, waiting: undefined };
export const nothingScanned: ScanRecord = { ...emptyFields, answers: [] };

const isSameEntry = (one: EnteredTexts, other: EnteredTexts): boolean =>
  one.catalog === other.catalog && one.lot === other.lot && one.rfid === other.rfid;

/** A scan or a typed text has not been entered yet. */
export const isBegun = ({ texts }: ScanRecord): boolean => !isSameEntry(texts, noTexts);

/** What the catalog field holds. What was refused is known to be, and is not named once more. */
export function begunItem({
  texts,
  written,
  waiting,
}: ScanRecord): { readonly item: ItemTexts; readonly isRefused: boolean } | undefined {
  const isUntouched = texts.catalog === written.catalog;
  if (waiting !== undefined && isUntouched) return { item: { catalog: waiting, lot: '' }, isRefused: false };
  if (!texts.catalog) return undefined;
  return { item: { catalog: texts.catalog, lot: '', typed: ['catalog'] }, isRefused: isUntouched };
}

/** All that the fields hold. */
export function typedEntry(record: ScanRecord): EnteredTexts {
  const { lot, rfid } = record.texts;
  const item = begunItem(record)?.item ?? noItem;
  return { ...item, lot, rfid, typed: ['lot', ...(item.typed ?? [])] };
}

/** Nothing has been added to what was refused, of which the user knows. */
export const isKnown = ({ texts, written, waiting }: ScanRecord): boolean =>
  waiting === undefined && isSameEntry(texts, written);

/** It was refused with the item that stands beside it, and is no part of the next. */
export const isTagLeft = ({ texts, written, waiting }: ScanRecord): boolean =>
  waiting === undefined && texts.rfid !== '' && texts.rfid === written.rfid;

/** What was refused, and its user has not tapped away. He may have entered the item another way since. */
export function refusedScans({ answers }: ScanRecord): string | undefined {
  const refused = answers.filter(({ kind }) => kind === 'refusal');
  const texts = refused.map(({ text }) => text.replaceAll('\n', ' '));
  return texts.length > 0 ? message('msgScansRefused', texts.join('; ')) : undefined;
}
