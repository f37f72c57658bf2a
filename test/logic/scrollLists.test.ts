import { expect, test } from 'vitest';
import { dragStrips, type Strips } from '../../src/ui/scrollLists.ts';

const atRest: Strips = { down: 'idle', up: 'idle' };
const lowest = -300;

function drag(held: 'down' | 'up' | undefined, offsets: readonly number[]): Strips {
  return offsets.reduce<Strips>((strips, offset) => dragStrips(strips, held, offset, lowest), atRest);
}

test.each([
  [
    'loads the previous rows if the upper strip is pulled past the top',
    'down',
    [3, 20],
    { down: 'flip', up: 'idle' },
  ],
  ['loads nothing if a row is pulled past the top', undefined, [3, 20], atRest],
  ['loads nothing if the lower strip is pulled past the top', 'up', [20], atRest],
  [
    'loads nothing if the upper strip is dragged back before the release',
    'down',
    [20, 3],
    { down: 'back', up: 'idle' },
  ],
  [
    'loads the next rows if the lower strip is pulled past the bottom',
    'up',
    [-290, -320],
    { down: 'idle', up: 'flip' },
  ],
  [
    'loads nothing if the lower strip is dragged back before the release',
    'up',
    [-320, -303],
    { down: 'idle', up: 'back' },
  ],
] as const)('%s', (_, held, offsets, expected) => {
  expect(drag(held, offsets)).toEqual(expected);
});
