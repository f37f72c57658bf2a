import { expect, test } from 'vitest';
import { sortByKeyDesc } from '../../src/core/lists.ts';

test('sorts names in the order of the language, with missing names first', () => {
  const rows = [{ name: 'Zo\u00eb' }, { name: '\u00c4rzte' }, { name: null }, { name: 'berlin' }];
  expect(sortByKeyDesc(rows, 'name', 'de').map(({ name }) => name)).toEqual([
    null,
    '\u00c4rzte',
    'berlin',
    'Zo\u00eb',
  ]);
  expect(sortByKeyDesc([{ name: 'z' }, { name: 'a' }], 'name', 'en_US')[0]?.name).toBe('a');
});
