import { afterEach, expect, test } from 'vitest';
import { getCurrencyChar } from '../../src/bl/case/currencySign.ts';
import { shared } from '../../src/core/sharedState.ts';

afterEach(() => {
  shared.selectedCurrency = undefined;
  shared.userCountry = 'US';
});

test('only the currency of the user\u2019s own country has its sign', () => {
  expect(getCurrencyChar('USD')).toEqual({ rightToPrice: false, code: 'USD' });
  shared.selectedCurrency = { countryCode: 'US', name: 'US Dollar', codes: ['&#x24;'], isoCode: 'USD' };
  expect(getCurrencyChar('USD')?.code).toBe('$');
  expect(getCurrencyChar('CAD')?.code).toBe('CAD');
  expect(getCurrencyChar('')).toBeUndefined();
  shared.userCountry = 'FR';
  expect(getCurrencyChar('USD')?.code).toBe('USD');
});
