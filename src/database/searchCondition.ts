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
 * Returns a LIKE pattern such as "a%b%" for "ab". The pattern finds all rows that `begins` and `holds` find, and a few
 * others. Filtering with the pattern is much faster, so large tables are filtered with the pattern first.
 */
export const loosePattern = (text: string): string => `${[...text].join('%')}%`;
