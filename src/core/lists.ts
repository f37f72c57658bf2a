/** Finds and sorts records by one of their members. */

function collator(language: string): Intl.Collator {
  try {
    return new Intl.Collator(language || undefined);
  } catch {
    // The server's language codes are not all known to the browser.
    return new Intl.Collator();
  }
}

/** Sorts in place, from A to Z by the rules of the language; a missing text comes first. */
export function sortByKeyDesc<Row>(rows: Row[], member: keyof Row, language: string): Row[] {
  const { compare } = collator(language);
  const text = (row: Row) => String(row[member] ?? '');
  return rows.sort((a, b) => compare(text(a), text(b)));
}
