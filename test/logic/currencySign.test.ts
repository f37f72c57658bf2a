import { expect, test } from 'vitest';
import { getCurrencyChar } from '../../src/bl/case/currencySign.ts';

const dollars = { countryCode: 'US', name: 'US Dollar', codes: ['&#x24;'], isoCode: 'USD' };

test('only the currency of the user\u2019s own country has its sign', () => {
  expect(getCurrencyChar('USD', undefined, 'US')).toEqual({ rightToPrice: false, code: 'USD' });
  expect(getCurrencyChar('USD', dollars, 'US')?.code).toBe('$');
  expect(getCurrencyChar('CAD', dollars, 'US')?.code).toBe('CAD');
  expect(getCurrencyChar('', dollars, 'US')).toBeUndefined();
  expect(getCurrencyChar('USD', dollars, 'FR')?.code).toBe('USD');
});
