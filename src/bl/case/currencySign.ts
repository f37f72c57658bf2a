/** The sign that stands beside the amounts of the open case. */

/** A row of the currency table, with the code under which it stands there. */
export interface SelectedCurrency {
  readonly countryCode: string;
  readonly name: string;
  /** The characters of the currency's sign. */
  readonly codes: readonly string[];
  /** The sign follows the amount. */
  readonly rightToPrice?: boolean;
  readonly isoCode: string;
}

export interface CurrencySign {
  /** The sign follows the amount. */
  readonly rightToPrice: boolean;
  /** A character such as "$", or the currency's ISO code. */
  readonly code: string;
}

/** The currency table holds signs as character references. */
function readCharacter(reference: string): string {
  const [, hexadecimal, decimal] = /^&#(?:x([\da-f]+)|(\d+));$/i.exec(reference) ?? [];
  if (!hexadecimal && !decimal) return reference;
  return String.fromCodePoint(hexadecimal ? Number.parseInt(hexadecimal, 16) : Number(decimal));
}

/**
 * Users see the sign only for the currency of their own country, since "$" alone could be any of a dozen. Without
 * a currency there is no sign.
 */
export function getCurrencyChar(
  isoCode: string | null | undefined,
  currency: SelectedCurrency | undefined,
  userCountry: string,
): CurrencySign | undefined {
  if (!isoCode) return undefined;
  const [sign] = currency?.codes ?? [];
  const own = currency?.countryCode === userCountry && currency.isoCode === isoCode;
  return {
    rightToPrice: currency?.rightToPrice ?? false,
    code: own && sign ? readCharacter(sign) : isoCode,
  };
}
