/** Writes amounts of money for the pages of the open case. */
import type { OpenCase } from '../case/openCase.ts';
import { account } from '../session/account.ts';
import { getCurrencyChar, writeAmount } from './currencySign.ts';

/** By default, uses the currency of the case's hospital. */
export const caseAmount = (
  { currency }: OpenCase,
  amount: number,
  isoCode: string | undefined = currency?.isoCode,
): string => writeAmount(amount, getCurrencyChar(isoCode, currency, account.country));
