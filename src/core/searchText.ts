/**
 * What a search does not look at: dashes and blanks, since numbers are read aloud without them; "&", which comes from the
 * server as one blank among others; and apostrophes, of which phones type one of their own.
 */
export const unsearched = [' ', '-', '&', "'", '\u2018', '\u2019'] as const;

const characters = new RegExp(`[${unsearched.join('').replace('-', '\\-')}]`, 'g');

/** The form in which a typed text is compared. Letter case is left to whoever compares. */
export const searchText = (text: string): string => text.replace(characters, '');
