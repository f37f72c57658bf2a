/**
 * What a user types to find an item, as a condition of a query: as it stands, or with "-" for its blanks, since the
 * numbers on labels are read aloud without them. Letter case does not count, and an empty text finds everything.
 */
const like = (column: string, parameter: string, before: string) => `
  (${parameter} = '' OR ${column} LIKE ${before}${parameter} || '%'
    OR ${column} LIKE ${before}replace(${parameter}, ' ', '-') || '%')`;

export const begins = (column: string, parameter: string): string => like(column, parameter, '');
export const holds = (column: string, parameter: string): string => like(column, parameter, "'%' || ");
