/** Removes characters that would break requests and packed texts. In packed texts, "||" and "~~" are separators. */

/** The control character that ends a field in the text of a GS1 barcode. */
export const groupSeparator = '\u001D';

const pictographs = new RegExp(
  [
    // Keycap emoji: a digit, "#" or "*" in a frame.
    '[#-9]\\uFE0F?\\u20E3',
    // Surrogates. Most emoji consist of them.
    '[\\uD800-\\uDFFF]',
    '[\\u2190-\\u21FF\\u23E9-\\u23F3\\u23F8-\\u23FA\\u25AA\\u25AB\\u25FB-\\u25FE\\u2600-\\u27BF]',
    '[\\u00A9\\u00AE\\u203C\\u2049\\u2122\\u2139\\u231A\\u231B\\u2328\\u23CF\\u24C2\\u25B6\\u25C0\\u2934\\u2935]',
    '[\\u2B05-\\u2B07\\u2B1B\\u2B1C\\u2B50\\u2B55\\u3030\\u303D\\u3297\\u3299]',
  ].join('|'),
  'g',
);

/** Filters notes, names, PO numbers and all other texts that are not scanned. */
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
 * Filters the fields for barcodes and for the sign-in, where most punctuation marks are allowed. Replacing only the
 * first "&" is enough, because the filter runs after each typed character.
 */
export function filterScanField(text: string): string {
  return text.replace(notScanned, '').replace('&', ',');
}

/** Replaces the curved apostrophes that phones type into search fields. */
export const filterSearchField = (text: string): string => text.replace(/[\u2018\u2019]/g, "'");

/** Removes special characters from the name of a preference card, and shortens the name. */
export function limitText(text: string, maximumLength: number): string {
  const plain = text.replace(/[$^&+=[\]\\'./{}|"<>?\u20AC\u00A3\u00A5]/g, '');
  return replaceBrokenJSON(plain.slice(0, maximumLength));
}
