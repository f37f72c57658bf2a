/** Sorts lists, and splits them into parts. */

function collator(language: string): Intl.Collator {
  try {
    return new Intl.Collator(language || undefined);
  } catch {
    // The browser does not know all language codes of the server.
    return new Intl.Collator();
  }
}

/** Sorts the list itself from A to Z, despite the name, by the rules of the language. Missing texts come first. */
export function sortByKeyDesc<Row>(rows: Row[], member: keyof Row, language: string): Row[] {
  const { compare } = collator(language);
  const text = (row: Row) => String(row[member] ?? '');
  return rows.sort((a, b) => compare(text(a), text(b)));
}

/** Splits a list into parts of `size` items. The last part may be shorter. */
export function inParts<T>(list: readonly T[], size: number): T[][] {
  return Array.from({ length: Math.ceil(list.length / size) }, (_, index) =>
    list.slice(index * size, (index + 1) * size),
  );
}
