/**
 * SQL conditions that find rows by a text that the user has typed. Bind `searchText(text)` to the parameter. Upper and
 * lower case are treated as equal, and an empty text finds every row.
 */
import { unsearched } from '../core/searchText.ts';

const searched = (column: string) =>
  unsearched.reduce((sql, character) => `replace(${sql}, '${character.replace("'", "''")}', '')`, column);

export const begins = (column: string, parameter: string): string =>
  `(${parameter} = '' OR ${searched(column)} LIKE ${parameter} || '%')`;

export const holds = (column: string, parameter: string): string =>
  `(${parameter} = '' OR ${searched(column)} LIKE '%' || ${parameter} || '%')`;

/**
 * Returns a LIKE pattern such as "a%b%" for "ab". The pattern finds every row that the functions `begins` and `holds`
 * would find, and a few more. Large tables are filtered with the pattern first, because this is much faster.
 */
export const loosePattern = (text: string): string => `${[...text].join('%')}%`;
