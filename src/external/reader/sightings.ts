/**
 * Tells which of the codes before the camera are new. A code counts when two frames in a row show it, since a single
 * one can be misread, and once taken it counts again only after it has been out of sight.
 */

/** A shaking hand blurs a code for a moment, which must not make it a second unit. */
const outOfSightAfter = 1500;
/** Time in which nobody looked, because the last code was being worked off, is no time out of sight. */
const longestPause = 250;

interface Sightings {
  /** Those of the codes in this frame that can be taken. Time is in milliseconds. */
  see(texts: readonly string[], now: number): string[];
  take(text: string): void;
  /** Those that were taken and have not been out of sight since. */
  taken(): readonly string[];
  /** All others that have not: also one that this frame shows too blurred to be read. */
  others(): readonly string[];
}

export function createSightings(): Sightings {
  let before: ReadonlySet<string> = new Set();
  let lastFrame = Number.NEGATIVE_INFINITY;
  /** How long each code has been out of sight. */
  const unseen = new Map<string, number>();
  const taken = new Set<string>();
  return {
    see(texts, now) {
      const inSight = new Set(texts);
      const passed = Math.min(now - lastFrame, longestPause);
      for (const [text, time] of unseen) {
        unseen.set(text, time + passed);
        if (time + passed < outOfSightAfter || inSight.has(text)) continue;
        unseen.delete(text);
        taken.delete(text);
      }
      for (const text of inSight) unseen.set(text, 0);
      const agreed = [...inSight].filter((text) => before.has(text) && !taken.has(text));
      before = inSight;
      lastFrame = now;
      return agreed;
    },
    take: (text) => void taken.add(text),
    taken: () => [...taken],
    others: () => [...unseen.keys()].filter((text) => !taken.has(text)),
  };
}
