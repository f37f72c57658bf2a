/**
 * Asks the server which prices the hospital's contracts set for the used units. A contract can also contain caps, which
 * are upper limits for prices.
 */
import { failingWith } from '../../core/failures.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { executeTransaction } from '../../database/commands.ts';
import { caseItemPriceUsage } from '../../database/pricing/caseItemPriceUsage.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import {
  type Contract,
  getCappedContractPricing,
  getCaseMultipleContract,
  getCasePricingType,
  PriceRefusal,
  type PricingType,
} from '../../synchronization/pricing/priceRequests.ts';
import type { OpenCase } from '../case/openCase.ts';
import { type PriceRow, readRows } from './priceLookup.ts';

/**
 * If the server refuses the request, throws the server's message with the number `refusal`. If the request fails for
 * another reason, throws `failure`.
 */
const numbered = async <T>(refusal: number, failure: readonly [number, string], ask: () => Promise<T>) =>
  failingWith(failure, () =>
    ask().catch((error: unknown) => {
      throw error instanceof PriceRefusal
        ? new NumberedError(refusal, error.message, { cause: error })
        : error;
    }),
  );

const notLoaded = [2085, 'msgErrorCaseDetailLoad'] as const;

export const readQuestions = ({ id }: OpenCase): Promise<string[]> =>
  numbered(2083, notLoaded, () => getCasePricingType(currentSession.select(), id));

export const hasQuestions = ({ settings }: OpenCase, rows: readonly PriceRow[]): boolean =>
  settings.useModelN && rows.some(({ line }) => line.showCasePricingType === 'true');

export const readContracts = (
  { id }: OpenCase,
  type: PricingType,
): Promise<readonly Contract[] | undefined> =>
  numbered(2083, notLoaded, () => getCaseMultipleContract(currentSession.select(), id, type));

/** The discrepancy codes for units that were removed from the patient. A price lookup keeps these codes. */
const explantedCodes = [731_873_282, 731_873_291, 731_873_292];

interface Lookup {
  readonly rows: readonly PriceRow[];
  readonly type: PricingType;
  readonly contract: Contract | undefined;
  readonly isAwaited: () => boolean;
}

/**
 * Stores the contract prices of the units. Returns undefined, and keeps the user's choices, if the user no longer waits
 * for the prices when they arrive.
 */
export function priceUpdateRequest(openCase: OpenCase, lookup: Lookup): Promise<PriceRow[] | undefined> {
  const { userId, id } = openCase;
  const { rows, type, contract, isAwaited } = lookup;
  const catalogs = [...new Set(rows.map(({ line }) => line.catalog.toUpperCase()))];
  const codes = new Map(rows.map(({ line, code }) => [String(line.caseUsageItemId), Number(code.id)]));
  return numbered(2064, [2057, 'msgErrorRequestPriceUpdate'], async () => {
    const session = currentSession.select();
    const prices = await getCappedContractPricing(session, id, catalogs, type, contract);
    if (!isAwaited()) return undefined;
    const kept = prices.map((price) => {
      const code = codes.get(price.caseUsageItemId) ?? 0;
      return explantedCodes.includes(code) ? { ...price, discrepancyCode: code } : price;
    });
    await executeTransaction('customer', [
      ...caseItemPriceUsage.steps.updatePriceByCaseId(userId, id),
      ...caseItemPriceUsage.steps.updateDiscrepancyCodeByCaseId(userId, id),
      ...caseItemPriceUsage.steps.updateMultiplePrices(userId, kept),
    ]);
    return readRows(
      openCase,
      prices.map(({ caseUsageItemId }) => caseUsageItemId),
    );
  });
}
