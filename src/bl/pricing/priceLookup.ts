/**
 * Stores which price the user chooses for each used unit: the present price on the server ("selling"), the price from
 * the hospital's contracts ("updated"), or zero. The chosen price overwrites the updated price in the table, so each
 * `PriceRow` keeps a copy of the updated price.
 */
import { failingWith } from '../../core/failures.ts';
import type { Id } from '../../core/id.ts';
import { type PriceCode, priceExceptionCodes } from '../../database/lists/priceExceptionCodes.ts';
import {
  caseItemPriceUsage,
  type NamedPriceLine,
  type ServerPrice,
} from '../../database/pricing/caseItemPriceUsage.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { getCaseUsagePricing } from '../../synchronization/pricing/priceRequests.ts';
import { lockedFields } from '../case/lockedFields.ts';
import type { OpenCase } from '../case/openCase.ts';
import { getPriceException, isNoCode } from './pricing.ts';

export type PriceChoice = 'selling' | 'updated' | 'zero';

/** The discrepancy code, which is the reason for the price of a unit. The id is "" if the unit has no code. */
type ChosenCode = { readonly id: Id; readonly name: string };

export interface PriceRow {
  readonly line: NamedPriceLine;
  /** Undefined if no contract sets a price for the unit. */
  readonly updatedPrice: number | undefined;
  readonly choice: PriceChoice;
  readonly code: ChosenCode;
}

/** Replaces all stored prices, even those of other cases. */
export async function storePrices(openCase: OpenCase, prices: readonly ServerPrice[]): Promise<PriceRow[]> {
  await caseItemPriceUsage.replaceAll(openCase.userId, openCase.id, prices);
  return readRows(
    openCase,
    prices.map(({ caseUsageItemId }) => caseUsageItemId),
  );
}

/**
 * Downloads and stores the prices of the case. Returns undefined if the user no longer waits for the prices when they
 * arrive.
 */
export function getPricingUpdates(
  openCase: OpenCase,
  isAwaited: () => boolean,
): Promise<PriceRow[] | undefined> {
  return failingWith([2067, 'msgErrorReceiveCaseUsage'], async () => {
    const prices = await getCaseUsagePricing(currentSession.select(), openCase.id);
    return isAwaited() ? storePrices(openCase, prices) : undefined;
  });
}

/**
 * True if the server has prices for units that are not on this device, for example because another user has added them.
 * Locking the case now would also lock these prices, before the user has seen them.
 */
export const lacksUnits = ({ userId, id }: OpenCase): Promise<boolean> =>
  caseItemPriceUsage.lacksUsage(userId, id);

const noCode: ChosenCode = { id: '', name: '' };

const codeOf = ({ discrepancyCode, name }: NamedPriceLine): ChosenCode => ({
  id: discrepancyCode ?? '',
  name: name ?? '',
});

/** Rows whose ids are not in `order` are first. */
export async function readRows({ userId, id }: OpenCase, order: readonly Id[]): Promise<PriceRow[]> {
  const places = new Map(order.map((lineId, place) => [Number(lineId), place]));
  const placeOf = ({ caseUsageItemId }: NamedPriceLine) => places.get(caseUsageItemId) ?? -1;
  const lines = await caseItemPriceUsage.selectUsageItems(userId, id);
  return lines
    .toSorted((one, other) => placeOf(one) - placeOf(other))
    .map((line) => ({
      line,
      updatedPrice: line.updatedPrice === null ? undefined : Number(line.updatedPrice),
      choice: line.updatedPrice === null ? 'selling' : 'updated',
      code: codeOf(line),
    }));
}

/**
 * True if the contract sets a price limit for the unit (cap type 1), or a price for a whole bill of materials (cap type
 * 3).
 */
const isCodeFixed = ({ capTypeId }: NamedPriceLine): boolean => [1, 3].includes(Number(capTypeId));

export const canChooseCode = ({ line, choice }: PriceRow): boolean =>
  choice !== 'updated' && !isCodeFixed(line);

/** Some users are not allowed to change prices. */
export const offersZero = (openCase: OpenCase): boolean => !lockedFields(openCase).has('price');

export const allowsZero = ({ line }: PriceRow): boolean => line.mobileAllowSetToZero !== 'false';

export function withChoice(row: PriceRow, choice: PriceChoice): PriceRow {
  if (choice === 'updated') return { ...row, choice, code: codeOf(row.line) };
  return { ...row, choice, code: isCodeFixed(row.line) ? row.code : noCode };
}

const amounts: Readonly<Record<PriceChoice, (row: PriceRow) => number>> = {
  selling: ({ line }) => line.price,
  updated: ({ updatedPrice = 0 }) => updatedPrice,
  zero: () => 0,
};

/** Stores the choice. `sendPrices` then sends the price, even if it is the same as before. */
export function storeChoice({ userId }: OpenCase, row: PriceRow): Promise<void> {
  const { line, choice, code } = row;
  const price = Number(amounts[choice](row).toFixed(2));
  return caseItemPriceUsage.updateNewSellingPriceToItem(userId, price, line.caseUsageItemId, code.id);
}

/**
 * Repeats the user's earlier choices (`chosen`) in newly loaded rows. If the user chose the updated price, this choice
 * is not repeated, because the contracts may set another price now.
 */
export function chooseAgain(
  openCase: OpenCase,
  rows: readonly PriceRow[],
  chosen: readonly PriceRow[],
): Promise<PriceRow[]> {
  const choices = new Map(chosen.map((row) => [row.line.caseUsageItemId, row]));
  return Promise.all(
    rows.map(async (row) => {
      const former = choices.get(row.line.caseUsageItemId);
      if (!former || former.choice === 'updated') return row;
      const again = withChoice(row, former.choice);
      const complete = canChooseCode(again) ? { ...again, code: former.code } : again;
      await storeChoice(openCase, complete);
      return complete;
    }),
  );
}

export const withZeros = (rows: readonly PriceRow[]): PriceRow[] =>
  rows.map((row) => (allowsZero(row) ? withChoice(row, 'zero') : row));

export const storeZeros = ({ userId }: OpenCase, rows: readonly PriceRow[]): Promise<void> =>
  caseItemPriceUsage.updateNewSellingPriceToItemZeroAll(
    userId,
    rows.filter(allowsZero).map(({ line }) => line),
  );

/** True if the user has changed the price or the code since the prices were loaded. */
export const isChosen = ({ line, updatedPrice, choice, code }: PriceRow): boolean =>
  choice !== (updatedPrice === undefined ? 'selling' : 'updated') || code.id !== codeOf(line).id;

const requiresCode = ({ line }: PriceRow) => line.requireDiscrepancyCodeForPriceOverride === 'true';

/** The updated price never needs a discrepancy code. */
export const isCodeDue = (row: PriceRow): boolean =>
  row.choice !== 'updated' && row.code.id === '' && requiresCode(row);

/**
 * True if the choice cannot be sent without a discrepancy code. The price zero always needs a code. The selling price
 * needs a code only if there is also an updated price.
 */
export const lacksCode = ({ choice, updatedPrice, code }: PriceRow): boolean =>
  (code.id === '' || isNoCode(code.id)) &&
  (choice === 'zero' || (choice === 'selling' && updatedPrice !== undefined));

/** After a price lookup, returns only the discrepancy codes for the unit's company. */
export async function codesFor(openCase: OpenCase, row: PriceRow, isLookedUp: boolean): Promise<PriceCode[]> {
  if (!isLookedUp) return getPriceException(openCase);
  const { userId, branch } = openCase;
  const codes = await priceExceptionCodes.selectPriceExceptionForPriceLookup(
    userId,
    branch.id,
    row.line.businessUnitId,
  );
  return requiresCode(row) ? codes.filter(({ id }) => !isNoCode(id)) : codes;
}
