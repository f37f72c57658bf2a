/** The sign that stands beside the amounts of a case. */
import { number_to_currency } from '../../core/text.ts';
import type { Currency } from './currencies.ts';

interface CurrencySign {
  /** The sign follows the amount. */
  readonly rightToPrice: boolean;
  /** A character such as "$", or the currency's ISO code. */
  readonly code: string;
}

/**
 * Users see the sign only for the currency of their own country, since "$" alone could be any of a dozen. The side is
 * that of the case's currency for every amount. Without a currency there is no sign.
 */
export function getCurrencyChar(
  isoCode: string | null | undefined,
  selectedCurrency: Currency | undefined,
  userCountry: string,
): CurrencySign | undefined {
  if (!isoCode) return undefined;
  const { codes = [], countryCode, rightToPrice = false } = selectedCurrency ?? {};
  const isOwn = countryCode === userCountry && selectedCurrency?.isoCode === isoCode;
  return { rightToPrice, code: (isOwn && codes[0]) || isoCode };
}

/** An amount as the case and price pages show it: "$ 1,234.50". */
export function writeAmount(amount: unknown, sign: CurrencySign | undefined): string {
  const text = number_to_currency(amount);
  if (!sign) return text;
  return sign.rightToPrice ? `${text} ${sign.code}` : `${sign.code} ${text}`;
}
