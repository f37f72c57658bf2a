import type { UnsentPlace } from '../../database/counts/countTable.ts';

/** Returns the places in the user's list, and places that were removed from the list but still have unsent units. */
export async function withUnsentPlaces<Place extends { readonly id: number }>(
  listing: Promise<readonly Place[]>,
  reading: Promise<readonly UnsentPlace[]>,
): Promise<(Place | UnsentPlace)[]> {
  const [listed, unsent] = await Promise.all([listing, reading]);
  const ids = new Set(listed.map(({ id }) => id));
  return [...listed, ...unsent.filter(({ id }) => !ids.has(id))];
}
