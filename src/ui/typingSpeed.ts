/**
 * Distinguishes the keys of a hand scanner from the keys of the user, because scanners type faster. `scannerKeys.ts`
 * reports every key to this file.
 */

/** The longest time between two keys of a scanner, in milliseconds. Users type more slowly. */
const longestGap = 50;

/** The shortest time between the last typed character and the next scan, in milliseconds. */
const pauseBeforeScan = 500;

/**
 * `length` is the number of characters since the last time longer than `longestGap`. `longest` is the highest `length`
 * in the current text. `last` is the time of the last character.
 */
const fastKeys = { length: 0, longest: 0, last: 0 };

/** The texts on both sides of the caret. */
interface Sides {
  readonly before: string;
  readonly behind: string;
}

const nothing: Sides = { before: '', behind: '' };

/** What the field contained before the user's last pause. A scan after the pause is typed between both texts. */
let typed = nothing;

/** The value of `typed` when the last scan ended. */
let typedBefore = nothing;

/** True if a scanner has typed the last characters, and has not ended its text with Enter. */
const isByScanner = () => fastKeys.length > 1;

const isFast = (timeStamp: number) => isByScanner() && timeStamp - fastKeys.last < longestGap;

/** True if the key ends a scan. After a text that the user has typed, Tab only moves the focus. */
export const endsScan = ({ key, timeStamp }: KeyboardEvent): boolean =>
  key === 'Enter' || (key === 'Tab' && isFast(timeStamp));

function noteTyped(timeStamp: number): void {
  const field = document.activeElement;
  if (!(field instanceof HTMLInputElement)) return;
  const { value, selectionStart, selectionEnd } = field;
  const isAfterPause = timeStamp - fastKeys.last > pauseBeforeScan;
  // A wireless scanner can pause within a barcode. The characters before the pause were then typed fast.
  const isWithinScan = fastKeys.longest > 2 || fastKeys.longest === value.length;
  if (value !== '' && (!isAfterPause || isWithinScan)) return;
  typed = {
    before: value.slice(0, selectionStart ?? undefined),
    behind: value.slice(selectionEnd ?? value.length),
  };
  fastKeys.longest = 0;
}

/** Call this for each key, before the character is in its field. `isText` is false if the key is not a character. */
export function noteKey(event: KeyboardEvent, isText: boolean): void {
  const { key, timeStamp, repeat } = event;
  if (endsScan(event)) {
    // Users can type a few characters as fast as a scanner, but not Enter directly after them.
    typedBefore = fastKeys.longest > 4 || isFast(timeStamp) ? typed : nothing;
    typed = nothing;
    fastKeys.longest = 0;
  }
  if (key === 'Enter') fastKeys.length = 0;
  // A key that the user holds down repeats as fast as a scanner types.
  if (!isText || repeat) return;
  noteTyped(timeStamp);
  fastKeys.length = timeStamp - fastKeys.last < longestGap ? fastKeys.length + 1 : 1;
  fastKeys.longest = Math.max(fastKeys.longest, fastKeys.length);
  fastKeys.last = timeStamp;
}

/**
 * Call this at the end of a scan, with the text of the field. Returns the scan, and separately the text that the user
 * had typed into the field before the scan. If the user has typed the whole text, it is returned as `scan`.
 */
export function separateScan(text: string): { readonly typed: string; readonly scan: string } {
  const { before, behind } = typedBefore;
  const isThere = text.startsWith(before) && text.endsWith(behind);
  if (!isThere) return { typed: '', scan: text };
  return { typed: before + behind, scan: text.slice(before.length, text.length - behind.length) };
}

/**
 * Resolves with true if a scanner is still typing. The text in its field is then incomplete, for example a lot without
 * its last characters. Call this when the user taps a button that adds the text.
 */
export async function isScanCut(): Promise<boolean> {
  if (!isByScanner()) return false;
  return new Promise((resolve) => {
    const listening = new AbortController();
    const end = (isCut: boolean) => {
      listening.abort();
      resolve(isCut);
    };
    const onKey = ({ key }: KeyboardEvent) => {
      if (key.length === 1 || key === 'Enter' || key === 'Tab') end(key.length === 1);
    };
    document.addEventListener('keydown', onKey, { capture: true, signal: listening.signal });
    setTimeout(() => end(false), 2 * longestGap);
  });
}
