import { expect, test } from 'vitest';
import { dragStrips, type Strips } from '../../src/ui/scrollLists.ts';

const atRest: Strips = { down: 'idle', up: 'idle' };
const lowest = -300;

function drag(held: 'down' | 'up' | undefined, offsets: readonly number[]): Strips {
  return offsets.reduce<Strips>((strips, offset) => dragStrips(strips, held, offset, lowest), atRest);
}

test.each([
  ['held and pulled past the top', 'down', [3, 20], { down: 'flip', up: 'idle' }],
  ['pulled by a row', undefined, [3, 20], atRest],
  ['pulled past the top by the other strip', 'up', [20], atRest],
  ['dragged back before the release', 'down', [20, 3], { down: 'back', up: 'idle' }],
  ['held and pulled past the bottom', 'up', [-290, -320], { down: 'idle', up: 'flip' }],
  ['dragged back from below the bottom', 'up', [-320, -303], { down: 'idle', up: 'back' }],
] as const)('%s', (_, held, offsets, expected) => {
  expect(drag(held, offsets)).toEqual(expected);
});
