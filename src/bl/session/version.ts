const partsOf = (version: string | null | undefined) => (version || '0').split('.');

/**
 * True if `thisVersion` is equal to `serverVersion` or later. For example, "24.12.0" is later than "24.9". A
 * `serverVersion` with a part that is not a number counts as later.
 */
export function isVersionLater(thisVersion: string, serverVersion: string | null | undefined): boolean {
  const own = partsOf(thisVersion);
  const known = partsOf(serverVersion);
  const differing = own.findIndex((part, position) => position < known.length && part !== known[position]);
  return differing < 0 || Number(known[differing]) < Number(own[differing]);
}
