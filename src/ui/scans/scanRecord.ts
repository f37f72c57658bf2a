/** The state of the scan fields on a page, and the lines that show the results of the last scans. */
import type { Unfinished } from '../../bl/case/unfinishedWork.ts';
import { type EnteredTexts, noTexts, type ScannedItem } from '../../bl/scans/scannedItem.ts';
import { message } from '../../core/messages.ts';
import { type ScanSettings, withoutSeparators } from '../../external/barcodes.ts';

export type EnteredItem = Pick<ScannedItem, 'catalog' | 'lotCode'>;

export interface Answer {
  readonly text: string;
  /** The message number. */
  readonly number?: number | undefined;
  /** `doubtful`: The item was added, but is not in the catalog. `news`: The line is not about a scan. */
  readonly kind: 'entered' | 'doubtful' | 'refusal' | 'news';
  /** Called when the user taps the line to close it. */
  readonly onRead?: (() => unknown) | undefined;
  readonly item?: EnteredItem | undefined;
}

export interface ScanRecord {
  readonly texts: EnteredTexts;
  /** The texts that the page itself has written into the fields. The user's typing replaces them. */
  readonly written: EnteredTexts;
  /**
   * True if `written` is a refused entry that the user can correct. Otherwise, `written` is a scanned number without
   * its lot, or a lot without its number.
   */
  readonly isRefused: boolean;
  /** The names of the scans that wait for the user's answer to a question, the oldest first. */
  readonly waiting: readonly string[];
  readonly answers: readonly Answer[];
}

export interface ScanPlace<Subject> {
  readonly page: () => {
    readonly id: string;
    readonly record: { readonly scan: ScanRecord };
    change(values: { readonly scan: ScanRecord }): void;
  };
  /** The case or the stock location for which the user scans. */
  readonly subject: () => Subject | undefined;
  /** Names the case or location in messages that are shown after the user has left the page. */
  readonly nameOf: (subject: Subject) => string;
  readonly settings: () => ScanSettings;
  /**
   * Called if a scanned box is not added, to reset the values that were meant only for this box, such as the quantity.
   */
  readonly onMissed?: () => void;
  /** The message number for a GTIN that is not in the catalog, by default `unknownScannedItem`. */
  readonly unknownItem?: number;
}

export const itemFields = ['catalog', 'lot'] as const;
export const emptyFields = { texts: noTexts, written: noTexts, isRefused: false };
export const nothingScanned: ScanRecord = { ...emptyFields, waiting: [], answers: [] };

/** Returns the texts of an entry for a message, for example "VPK-F03, L7". */
export const entryText = ({ catalog, lot, rfid }: EnteredTexts): string =>
  withoutSeparators([catalog, lot, rfid].filter(Boolean).join(', '));

/** True if the user has typed in the fields, or if the next scan has begun. */
export const isTyped = ({ texts, written }: ScanRecord): boolean =>
  ([...itemFields, 'rfid'] as const).some((field) => texts[field] !== written[field]);

/**
 * Describes everything that was scanned or typed but not added. Includes refused scans until the user closes their
 * lines, even if the items were added in another way.
 */
export function unsavedScans(
  { texts, waiting, answers }: ScanRecord,
  place?: string,
): Unfinished | undefined {
  const refused = answers
    .filter(({ kind }) => kind === 'refusal')
    .map(({ text }) => text.replaceAll('\n', ' '));
  const entered = entryText(texts);
  // Leave out `entered` if a message in `refused` already asks for the missing lot or number.
  const isNamed = ['msgLotIsEarly', 'msgItemIsEarly'].some((key) => refused.includes(message(key, entered)));
  const names = [...refused.reverse(), ...waiting, isNamed ? '' : entered].filter(Boolean);
  if (names.length === 0) return undefined;
  return { scans: [place, names.join('; ')].filter(Boolean).join(': ') };
}
