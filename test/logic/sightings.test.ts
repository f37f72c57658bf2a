/*
 * Checks how codes seen in camera frames become codes that count. Each frame is passed to see with
 * its time in milliseconds, see returns the codes that can be taken, and take marks them as used.
 * The state lives in the object from createSightings, so each run needs a new one.
 */
import { expect, test } from 'vitest';
import { createSightings } from '../../src/external/reader/sightings.ts';

/** Shows the frames at ten a second, takes whatever can be taken, and gives it. */
function show(...frames: readonly (readonly string[])[]): string[] {
  const sightings = createSightings();
  return frames.flatMap((texts, index) => {
    const taken = sightings.see(texts, index * 100);
    taken.forEach(sightings.take);
    return taken;
  });
}

/**
 * Without texts it gives frames in which nothing is seen. At 100 ms a frame, ten of them are a gap
 * of about one second.
 */
const frames = (count: number, ...texts: string[]) => Array<string[]>(count).fill(texts);

// A code must be seen more than once to count, so the single '8' is dropped. Between the last A
// and the next one lie 1.1 seconds with ten empty frames, which is the same item, and 2.1 seconds
// with twenty, which is a new one.
test.each([
  ['one that stays in sight counts once', frames(50, 'A'), ['A']],
  ['a misread frame does not count', [['A'], ['8'], ['A'], ['A']], ['A']],
  ['of two in sight each counts', frames(30, 'A', 'B'), ['A', 'B']],
  ['one that was blurred is the same', [...frames(5, 'A'), ...frames(10), ...frames(5, 'A')], ['A']],
  ['the next of the same kind counts', [...frames(5, 'A'), ...frames(20), ...frames(5, 'A')], ['A', 'A']],
])('before the camera: %s', (_, film, taken) => expect(show(...film)).toEqual(taken));

test('the time in which a code is worked off is no time out of sight', () => {
  const sightings = createSightings();
  sightings.see(['A'], 0);
  expect(sightings.see(['A'], 100)).toEqual(['A']);
  sightings.take('A');
  // No frame arrives between 100 and 9000 ms. That pause must not count as absence, so A is still
  // the item already taken.
  sightings.see([], 9000);
  sightings.see(['A'], 9100);
  expect(sightings.see(['A'], 9200)).toEqual([]);
});

test('a code that is blurred for a moment is still in sight, beside the one that can be taken', () => {
  const sightings = createSightings();
  const others = [['A', 'B'], ['A'], ...frames(20)].map((texts, index) => {
    sightings.see(texts, index * 100).forEach(sightings.take);
    return sightings.others().join();
  });
  // A is taken in the second frame. B was seen only once and is missing there, but it is still
  // listed; after twenty empty frames it is gone.
  expect([others[1], others.at(-1)]).toEqual(['B', '']);
});
