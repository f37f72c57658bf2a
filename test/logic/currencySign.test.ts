import { expect, test } from 'vitest';
import { currencies } from '../../src/bl/pricing/currencies.ts';
import { getCurrencyChar, writeAmount } from '../../src/bl/pricing/currencySign.ts';

test.each([
  ['US', 'USD', 'USD', 1234.5, '$ 1,234.50'],
  ['US', 'USD', 'CAD', 1234.5, 'CAD 1,234.50'],
  ['US', 'EUR', 'EUR', 5, 'EUR 5.00'],
  ['RU', 'RUB', 'RUB', 1234.5, '1,234.50 \u0440'],
  ['DK', 'DKK', 'DKK', 12, 'k 12.00'],
  ['FR', 'FRF', 'FRF', 12, '\u20A3 12.00'],
  ['US', '', 'USD', 12, 'USD 12.00'],
  ['US', 'USD', null, 12, '12.00'],
])(
  'writes for a user in %s, in a case with the currency %j, the %j amount %s as "%s"',
  (country, caseCurrency, isoCode, amount, shown) => {
    expect(writeAmount(amount, getCurrencyChar(isoCode, currencies.get(caseCurrency), country))).toBe(shown);
  },
);
