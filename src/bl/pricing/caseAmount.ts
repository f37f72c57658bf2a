/** Amounts as the pages of the open case show them. */
import type { OpenCase } from '../case/openCase.ts';
import { account } from '../session/account.ts';
import { getCurrencyChar, writeAmount } from './currencySign.ts';

/** In the currency of the case's hospital, or in another one. */
export const caseAmount = (
  { currency }: OpenCase,
  amount: number,
  isoCode: string | undefined = currency?.isoCode,
): string => writeAmount(amount, getCurrencyChar(isoCode, currency, account.country));
