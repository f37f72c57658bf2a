/**
 * The choice between the prices of a used unit: the one that the server has, the one that contracts and caps give, and
 * none at all. Which of them a unit has is settled when the prices come, and not by a choice.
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

/** A code, or none, with "" as id. */
type ChosenCode = { readonly id: Id; readonly name: string };

export interface PriceRow {
  readonly line: NamedPriceLine;
  /** Of contracts and caps; nothing when they give none. */
  readonly updatedPrice: number | undefined;
  readonly choice: PriceChoice;
  readonly code: ChosenCode;
}

/** In the place of all that was loaded before. */
export async function storePrices(openCase: OpenCase, prices: readonly ServerPrice[]): Promise<PriceRow[]> {
  await caseItemPriceUsage.replaceAll(openCase.userId, openCase.id, prices);
  return readRows(
    openCase,
    prices.map(({ caseUsageItemId }) => caseUsageItemId),
  );
}

/**
 * Loads the server's prices in the place of all that was loaded before. Gives nothing when nobody waits for them any
 * more.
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

/** Units that a colleague has added: nobody would see how their prices are locked. */
export const lacksUnits = ({ userId, id }: OpenCase): Promise<boolean> =>
  caseItemPriceUsage.lacksUsage(userId, id);

const noCode: ChosenCode = { id: '', name: '' };

const codeOf = ({ discrepancyCode, name }: NamedPriceLine): ChosenCode => ({
  id: discrepancyCode ?? '',
  name: name ?? '',
});

/** As the prices have come, in that order; those of which nothing came stand first. */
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

/** Primary caps and bills of materials. */
const isCodeFixed = ({ capTypeId }: NamedPriceLine): boolean => [1, 3].includes(Number(capTypeId));

export const canChooseCode = ({ line, choice }: PriceRow): boolean =>
  choice !== 'updated' && !isCodeFixed(line);

/** Whoever may not change prices chooses among those that the hospital has. */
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

/** Every choice of a price or code counts as a change, also that of the present one. */
export function storeChoice({ userId }: OpenCase, row: PriceRow): Promise<void> {
  const { line, choice, code } = row;
  const price = Number(amounts[choice](row).toFixed(2));
  return caseItemPriceUsage.updateNewSellingPriceToItem(userId, price, line.caseUsageItemId, code.id);
}

/** The rows with what was chosen before they came, but for the prices of contracts and caps. */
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

/** Leaves out the units of companies that don't allow it. */
export const withZeros = (rows: readonly PriceRow[]): PriceRow[] =>
  rows.map((row) => (allowsZero(row) ? withChoice(row, 'zero') : row));

export const storeZeros = ({ userId }: OpenCase, rows: readonly PriceRow[]): Promise<void> =>
  caseItemPriceUsage.updateNewSellingPriceToItemZeroAll(
    userId,
    rows.filter(allowsZero).map(({ line }) => line),
  );

/** Its user has made of it something else than came from the server. */
export const isChosen = ({ line, updatedPrice, choice, code }: PriceRow): boolean =>
  choice !== (updatedPrice === undefined ? 'selling' : 'updated') || code.id !== codeOf(line).id;

const requiresCode = ({ line }: PriceRow) => line.requireDiscrepancyCodeForPriceOverride === 'true';

/** After a price lookup: the company wants to know why another price than its own is taken. */
export const isCodeDue = (row: PriceRow): boolean =>
  row.choice !== 'updated' && row.code.id === '' && requiresCode(row);

/** Without a code such a choice cannot be sent, whatever the company wants. */
export const lacksCode = ({ choice, updatedPrice, code }: PriceRow): boolean =>
  (code.id === '' || isNoCode(code.id)) &&
  (choice === 'zero' || (choice === 'selling' && updatedPrice !== undefined));

/** After a price lookup, those of the unit's company; before it, all. */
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
