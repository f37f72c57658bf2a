/**
 * The characters that a search ignores. Users leave out dashes and blanks when they type a number that somebody has
 * read out. The app replaces each "&" in the server's replies by a blank. Phones type other apostrophes than computers.
 */
export const unsearched = [' ', '-', '&', "'", '\u2018', '\u2019'] as const;

const characters = new RegExp(`[${unsearched.join('').replace('-', '\\-')}]`, 'g');

/** Returns the text without the characters that a search ignores. The caller must ignore upper and lower case. */
export const searchText = (text: string): string => text.replace(characters, '');
