import type { UnsentPlace } from '../../database/counts/countTable.ts';

/** The places that the user may count, and those that have left his list with units that are still to be sent. */
export async function withUnsentPlaces<Place extends { readonly id: number }>(
  listing: Promise<readonly Place[]>,
  reading: Promise<readonly UnsentPlace[]>,
): Promise<(Place | UnsentPlace)[]> {
  const [listed, unsent] = await Promise.all([listing, reading]);
  const ids = new Set(listed.map(({ id }) => id));
  return [...listed, ...unsent.filter(({ id }) => !ids.has(id))];
}
