/** Sorts lists, and splits them into parts. */

function collator(language: string): Intl.Collator {
  try {
    return new Intl.Collator(language || undefined);
  } catch {
    // The browser does not know the language code of the server. So the device's language is used.
    return new Intl.Collator();
  }
}

/**
 * Sorts the given list by one of its members. Despite the name of the function, the order is from A to Z. Rows without
 * a text are first.
 */
export function sortByKeyDesc<Row>(rows: Row[], member: keyof Row, language: string): Row[] {
  const { compare } = collator(language);
  const text = (row: Row) => String(row[member] ?? '');
  return rows.sort((a, b) => compare(text(a), text(b)));
}

/** Splits a list into parts of `size` items. */
export function inParts<T>(list: readonly T[], size: number): T[][] {
  return Array.from({ length: Math.ceil(list.length / size) }, (_, index) =>
    list.slice(index * size, (index + 1) * size),
  );
}
