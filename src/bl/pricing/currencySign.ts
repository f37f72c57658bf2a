/** Chooses the currency sign that is shown next to the amounts of a case. */
import { number_to_currency } from '../../core/text.ts';
import type { Currency } from './currencies.ts';

interface CurrencySign {
  readonly rightToPrice: boolean;
  /** A character such as "$", or the currency's ISO code. */
  readonly code: string;
}

/**
 * Returns a sign such as "$" only if `isoCode` is the currency of the case (`selectedCurrency`) and of the user's
 * country. Otherwise returns the ISO code, because many currencies have the sign "$".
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

/** For example "$ 1,234.50". */
export function writeAmount(amount: unknown, sign: CurrencySign | undefined): string {
  const text = number_to_currency(amount);
  if (!sign) return text;
  return sign.rightToPrice ? `${text} ${sign.code}` : `${sign.code} ${text}`;
}
