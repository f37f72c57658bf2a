/**
 * Distinguishes the keys of a hand scanner from the keys of the user, because scanners type faster. `scannerKeys.ts`
 * reports every key to this file.
 */

/** Keys that follow each other within this time (in milliseconds) usually come from a scanner. */
const longestGap = 50;

/** The shortest time between a text that the user has typed and the next scan, in milliseconds. */
const pauseBeforeScan = 500;

/** The longest pause of a wireless scanner within a barcode, in milliseconds. */
const longestPause = 2000;

/**
 * `length`: how many of the last characters followed each other within `longestGap`. `longest`: the highest `length`
 * since the user's last pause or the last Enter. `last`: the time of the last character.
 */
const fastKeys = { length: 0, longest: 0, last: 0 };

/** The texts before and after the caret. */
interface Sides {
  readonly before: string;
  readonly after: string;
}

const nothing: Sides = { before: '', after: '' };

/** The content of the field at the user's last pause. If a scan follows, it is typed between both texts. */
let atPause = nothing;

/** What the user had typed around the last scan. Empty if the last text was not a scan. */
let aroundScan = nothing;

/** True if a scanner has typed the last characters, and has not ended its text with Enter. */
const isByScanner = () => fastKeys.length > 1;

const isFast = (timeStamp: number) => isByScanner() && timeStamp - fastKeys.last < longestGap;

/** True if the key ends a scan. After a text that the user has typed, Tab only moves the focus. */
export const endsScan = ({ key, timeStamp }: KeyboardEvent): boolean =>
  key === 'Enter' || (key === 'Tab' && isFast(timeStamp));

function notePause(timeStamp: number): void {
  const field = document.activeElement;
  if (!(field instanceof HTMLInputElement)) return;
  const { value, selectionStart, selectionEnd } = field;
  const pause = timeStamp - fastKeys.last;
  // The user and a scanner can both have typed a single character. The pause must then decide.
  const isScanned = fastKeys.longest > 2 || fastKeys.longest === value.length;
  if (value !== '' && pause < (isScanned ? longestPause : pauseBeforeScan)) return;
  atPause = {
    before: value.slice(0, selectionStart ?? undefined),
    after: value.slice(selectionEnd ?? value.length),
  };
  fastKeys.longest = 0;
}

/** Call this for each key, before the character is in its field. `isText` is false if the key is not a character. */
export function noteKey(event: KeyboardEvent, isText: boolean): void {
  const { key, timeStamp, repeat } = event;
  if (endsScan(event)) {
    // Users can type a few characters as fast as a scanner, but not Enter directly after them.
    aroundScan = fastKeys.longest > 4 || isFast(timeStamp) ? atPause : nothing;
    atPause = nothing;
    fastKeys.longest = 0;
  }
  if (key === 'Enter') fastKeys.length = 0;
  // A key that the user holds down repeats as fast as a scanner types.
  if (!isText || repeat) return;
  notePause(timeStamp);
  fastKeys.length = timeStamp - fastKeys.last < longestGap ? fastKeys.length + 1 : 1;
  fastKeys.longest = Math.max(fastKeys.longest, fastKeys.length);
  fastKeys.last = timeStamp;
}

/**
 * Call this at the end of a scan, with the text of the field. Returns the scan, and separately the text that the user
 * had typed into the field before the scan. If the user has typed the whole text, it is returned as `scan`.
 */
export function separateScan(text: string): { readonly typed: string; readonly scan: string } {
  const { before, after } = aroundScan;
  const isThere = text.startsWith(before) && text.endsWith(after);
  if (!isThere) return { typed: '', scan: text };
  return { typed: before + after, scan: text.slice(before.length, text.length - after.length) };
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
