/**
 * Removes the characters that would break the requests and the packed texts ("||", "~~") into which typed texts
 * go. Screens also apply these to texts that come from elsewhere.
 */

/** The control character that ends a field in the text of a GS1 barcode. */
export const groupSeparator = '\u001D';

const pictographs = new RegExp(
  [
    // A keycap goes with the digit that it frames.
    '[#-9]\\uFE0F?\\u20E3',
    // Everything outside the basic plane, halves of such characters included.
    '[\\uD800-\\uDFFF]',
    '[\\u2190-\\u21FF\\u23E9-\\u23F3\\u23F8-\\u23FA\\u25AA\\u25AB\\u25FB-\\u25FE\\u2600-\\u27BF]',
    '[\\u00A9\\u00AE\\u203C\\u2049\\u2122\\u2139\\u231A\\u231B\\u2328\\u23CF\\u24C2\\u25B6\\u25C0\\u2934\\u2935]',
    '[\\u2B05-\\u2B07\\u2B1B\\u2B1C\\u2B50\\u2B55\\u3030\\u303D\\u3297\\u3299]',
  ].join('|'),
  'g',
);

/** For notes, names, PO numbers and every other text that is not scanned. */
export function replaceBrokenJSON<Text extends string | null | undefined>(text: Text): Text | string {
  if (!text) return text;
  return text
    .replaceAll('&#10;', '<br>')
    .replace(pictographs, '')
    .replace(/[\u2018\u2019\u201C\u201D'"+`~&?{}=[\]^/\\]/g, '')
    .replace('<br>', '<br/>');
}

const notScanned = new RegExp(`[^A-Za-z0-9 @|*,&\\-_:;()$?!'"{}+=%#[\\]^/.${groupSeparator}]`, 'g');

/**
 * For fields that take barcodes and the sign-in: keeps most punctuation. Only the first "&" becomes a comma, which
 * suffices while every key is filtered as it is typed.
 */
export function filterScanField(text: string): string {
  return text.replace(notScanned, '').replace('&', ',');
}

/** What is looked for goes into no packed text. Phones type an apostrophe of their own. */
export const filterSearchField = (text: string): string => text.replace(/[\u2018\u2019]/g, "'");

/** For the names of preference cards. */
export function limitText(text: string, maximumLength: number): string {
  const plain = text.replace(/[$^&+=[\]\\'./{}|"<>?\u20AC\u00A3\u00A5]/g, '');
  return replaceBrokenJSON(plain.slice(0, maximumLength));
}
