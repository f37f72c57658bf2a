/** Puts lists in order, and divides them. */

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

/** So many to a part, with the rest in the last one. */
export function inParts<T>(list: readonly T[], size: number): T[][] {
  return Array.from({ length: Math.ceil(list.length / size) }, (_, index) =>
    list.slice(index * size, (index + 1) * size),
  );
}
