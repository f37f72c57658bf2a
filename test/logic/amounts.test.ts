import { expect, test } from 'vitest';
import { readAmount } from '../../src/core/amounts.ts';

test.each([
  ['7,25', 7.25],
  ['7.25', 7.25],
  ['.5', 0.5],
  ['12,', 12],
  ['0', 0],
  ['999999.99', 999999.99],
  ['1000000', undefined],
  // More than a thousand, or little more than one?
  ['1,234', undefined],
  ['1.234,50', undefined],
  ['-1', undefined],
  [',', undefined],
  ['', undefined],
  ['00812345000017', undefined],
  ['1e3', undefined],
])('the amount %j is %j', (text, amount) => {
  expect(readAmount(text)).toBe(amount);
});
