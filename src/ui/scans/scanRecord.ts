/** What the fields for scans hold, and how the page has answered. */
import type { EnteredTexts } from '../../bl/scans/scannedItem.ts';
import { message } from '../../core/messages.ts';
import type { Answer } from './answers.ts';

export interface ScanRecord {
  readonly texts: EnteredTexts;
  /** What the page itself has written into the fields. The scanner types on behind it. */
  readonly written: EnteredTexts;
  /** What it has written was refused, and its user can mend it. Otherwise it waits for its partner. */
  readonly isRefused: boolean;
  readonly answers: readonly Answer[];
}

export const noTexts: EnteredTexts = { catalog: '', lot: '', rfid: '' };
export const emptyFields = { texts: noTexts, written: noTexts, isRefused: false };
export const nothingScanned: ScanRecord = { ...emptyFields, answers: [] };

/** Somebody has typed in the fields, or the next scan has begun. */
export const isTyped = ({ texts, written }: ScanRecord): boolean =>
  (['catalog', 'lot', 'rfid'] as const).some((field) => texts[field] !== written[field]);

/** What was refused, and its user has not tapped away. He may have entered the item another way since. */
export function refusedScans({ answers }: ScanRecord): string | undefined {
  const refused = answers.filter(({ kind }) => kind === 'refusal');
  const texts = refused.map(({ text }) => text.replaceAll('\n', ' '));
  return texts.length > 0 ? message('msgScansRefused', texts.join('; ')) : undefined;
}
