/**
 * Characters that a search ignores: dashes and blanks, because numbers are read aloud without them; "&", because the
 * server's replies have a blank instead; and apostrophes, because phones type a different one.
 */
export const unsearched = [' ', '-', '&', "'", '\u2018', '\u2019'] as const;

const characters = new RegExp(`[${unsearched.join('').replace('-', '\\-')}]`, 'g');

/** Returns the text without these characters. Letter case is kept, so the comparison must ignore it. */
export const searchText = (text: string): string => text.replace(characters, '');
