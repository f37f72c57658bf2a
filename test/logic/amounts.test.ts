import { expect, test } from 'vitest';
import { readAmount } from '../../src/core/amounts.ts';

test.each([
  ['7,25', 7.25],
  ['7.25', 7.25],
  ['.5', 0.5],
  ['12,', 12],
  ['0', 0],
  ['999999.99', 999999.99],
  ['1250000', 1250000],
  // Amounts as the pages show them.
  ['1,250.00', 1250],
  ['$ 6,647.00', 6647],
  ['CLP 1,250,000.00', 1250000],
  ['12.50 kr', 12.5],
  // "1,234" is refused, because it could mean 1234 or 1.234.
  ['1,234', undefined],
  ['1.234,50', undefined],
  ['-1', undefined],
  [',', undefined],
  ['', undefined],
  ['00812345000017', undefined],
  ['1e3', undefined],
  ['L0', undefined],
])('reads the amount %j as %j', (text, amount) => {
  expect(readAmount(text)).toBe(amount);
});
