/**
 * What a user types to find something, as a condition of a query. The parameter is bound to the text's `searchText`.
 * Letter case does not count, and an empty text finds everything.
 */
import { unsearched } from '../core/searchText.ts';

const searched = (column: string) =>
  unsearched.reduce((sql, character) => `replace(${sql}, '${character.replace("'", "''")}', '')`, column);

export const begins = (column: string, parameter: string): string =>
  `(${parameter} = '' OR ${searched(column)} LIKE ${parameter} || '%')`;

export const holds = (column: string, parameter: string): string =>
  `(${parameter} = '' OR ${searched(column)} LIKE '%' || ${parameter} || '%')`;

/** Finds all that the others find, and little else, in a fraction of their time: for lists of a hundred thousand rows. */
export const loosePattern = (text: string): string => `${[...text].join('%')}%`;
