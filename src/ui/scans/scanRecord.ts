/** What the fields for scans hold and know of their page, and how it has answered. */
import type { Unfinished } from '../../bl/case/unfinishedWork.ts';
import { type EnteredTexts, noTexts, type ScannedItem } from '../../bl/scans/scannedItem.ts';
import { type ScanSettings, withoutSeparators } from '../../external/barcodes.ts';

export type EnteredItem = Pick<ScannedItem, 'catalog' | 'lotCode'>;

export interface Answer {
  readonly text: string;
  /** Of a message. */
  readonly number?: number | undefined;
  /** The catalog lacks what is doubtful, and it is entered all the same. News has nothing to do with a scan. */
  readonly kind: 'entered' | 'doubtful' | 'refusal' | 'news';
  /** Once its user has tapped it away. */
  readonly onRead?: (() => unknown) | undefined;
  /** What was entered. */
  readonly item?: EnteredItem | undefined;
}

export interface ScanRecord {
  readonly texts: EnteredTexts;
  /** What the page itself has written into the fields. The scanner types on behind it. */
  readonly written: EnteredTexts;
  /** What it has written was refused, and its user can mend it. Otherwise it waits for its partner. */
  readonly isRefused: boolean;
  /** Names the scans that are worked off once their user has answered a question, the first one first. */
  readonly waiting: readonly string[];
  readonly answers: readonly Answer[];
}

export interface ScanPlace<Subject> {
  /** The page's own record holds what the fields do. */
  readonly page: () => {
    readonly id: string;
    readonly record: { readonly scan: ScanRecord };
    change(values: { readonly scan: ScanRecord }): void;
  };
  /** For what is scanned. */
  readonly subject: () => Subject | undefined;
  /** For whoever has gone on before he is told that an item was refused. */
  readonly nameOf: (subject: Subject) => string;
  readonly settings: () => ScanSettings;
  /** A box was scanned that is not entered. What its user has set for it is not for the next one. */
  readonly onMissed?: () => void;
  /** The number of the message about a GTIN that the catalog lacks, where it is not that of usage. */
  readonly unknownItem?: number;
}

export const itemFields = ['catalog', 'lot'] as const;
export const emptyFields = { texts: noTexts, written: noTexts, isRefused: false };
export const nothingScanned: ScanRecord = { ...emptyFields, waiting: [], answers: [] };

/** Names what stands in the fields, or did. */
export const entryText = ({ catalog, lot, rfid }: EnteredTexts): string =>
  withoutSeparators([catalog, lot, rfid].filter(Boolean).join(', '));

/** Somebody has typed in the fields, or the next scan has begun. */
export const isTyped = ({ texts, written }: ScanRecord): boolean =>
  ([...itemFields, 'rfid'] as const).some((field) => texts[field] !== written[field]);

/**
 * What stands in the fields, waits, or was refused and not tapped away. Its user may have entered the item another way
 * since.
 */
export function unsavedScans(
  { texts, waiting, answers }: ScanRecord,
  place?: string,
): Unfinished | undefined {
  const refused = answers
    .filter(({ kind }) => kind === 'refusal')
    .map(({ text }) => text.replaceAll('\n', ' '));
  const names = [...refused.reverse(), ...waiting, entryText(texts)].filter(Boolean);
  if (names.length === 0) return undefined;
  return { scans: [place, names.join('; ')].filter(Boolean).join(': ') };
}
