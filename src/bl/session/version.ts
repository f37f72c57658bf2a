/** Tells whether the app is as new as the version that the server knows. */
const partsOf = (version: string | null | undefined) => (version || '0').split('.');

/** True also when the versions are equal. A part that is no number counts as newer than the app. */
export function isVersionLater(thisVersion: string, serverVersion: string | null | undefined): boolean {
  const own = partsOf(thisVersion);
  const known = partsOf(serverVersion);
  const differing = own.findIndex((part, position) => position < known.length && part !== known[position]);
  return differing < 0 || Number(known[differing]) < Number(own[differing]);
}
