/** Reads and changes the prices of the used units in the open case. The prices are sent with the usage. */
import type { Id } from '../../core/id.ts';
import { type PriceCode, priceExceptionCodes } from '../../database/lists/priceExceptionCodes.ts';
import { hasCappedPrice, notesOf } from '../../database/usage/unitChanges.ts';
import { usage } from '../../database/usage/usage.ts';
import type { UsageLine } from '../../database/usage/usageReads.ts';
import { lockedFields } from '../case/lockedFields.ts';
import type { OpenCase } from '../case/openCase.ts';
import { change } from '../usage/usage.ts';

export interface UnitPrice {
  /** The id of the unit's row in the usage table. */
  readonly id: number;
  /** Undefined while the price field is empty. */
  readonly sellingPrice: number | undefined;
  readonly notes: string;
  readonly code: PriceCode;
}

export const getEntriesCommitted = ({ userId, id }: OpenCase): Promise<UsageLine[]> =>
  usage.selectGroupCommitted(userId, id);

export const hasUnsavedUsage = ({ userId, id }: OpenCase): Promise<boolean> => usage.hasUnknown(userId, id);

export const getPriceException = ({ userId, branch }: OpenCase): Promise<PriceCode[]> =>
  priceExceptionCodes.select(userId, branch.id);

export const lineTotal = ({ quantity, unitActualPrice }: UsageLine): number =>
  quantity * (Number(unitActualPrice) || 0);

export const netPrice = (lines: readonly UsageLine[]): number =>
  lines.reduce((sum, line) => sum + lineTotal(line), 0);

/** Amounts can only be added up if all lines have the currency of the case. */
export const haveOneCurrency = (
  { currency }: OpenCase,
  lines: readonly Pick<UsageLine, 'currencyCode'>[],
): boolean => new Set([currency?.isoCode, ...lines.map(({ currencyCode }) => currencyCode)]).size === 1;

export async function unitsOf({ userId }: OpenCase, line: UsageLine): Promise<UnitPrice[]> {
  const codeId = Number(line.priceException);
  const code = {
    id: codeId,
    name: (await priceExceptionCodes.getPriceExceptionNameById(userId, codeId)) ?? '',
  };
  const unit = { sellingPrice: Number(line.unitActualPrice) || 0, notes: notesOf(line), code };
  return line.id.split(',').map((id) => ({ id: Number(id), ...unit }));
}

export const isPriceLocked = (openCase: OpenCase, line: UsageLine): boolean =>
  hasCappedPrice(line) || lockedFields(openCase).has('price');

/** The id 0 stands for the discrepancy code "Not Applicable". */
export const isNoCode = (id: Id): boolean => Number(id) === 0;

/** A price that is not the list price needs a discrepancy code. */
export const findUnexplained = ({ unitListPrice }: UsageLine, units: readonly UnitPrice[]): number =>
  units.findIndex(({ sellingPrice, code }) => isNoCode(code.id) && sellingPrice !== Number(unitListPrice));

/** Only the changed units are stored, so that changes of other users are kept. */
export const changedUnits = (before: readonly UnitPrice[], units: readonly UnitPrice[]): UnitPrice[] =>
  units.filter(({ sellingPrice, notes, code }, place) => {
    const former = before[place];
    const isSame = former?.notes === notes && former.code.id === code.id;
    return !isSame || former.sellingPrice !== sellingPrice;
  });

/** If one of the units was deleted, rejects and changes nothing. */
export const updatePricingUsageItems = (openCase: OpenCase, units: readonly UnitPrice[]): Promise<void> =>
  change(openCase, 'usages', () =>
    usage.steps.updatePricingUsageItems(
      units.map(({ id, sellingPrice = 0, notes, code }) => ({
        id,
        unitSellingPrice: sellingPrice.toFixed(2),
        notes,
        discrepancyCode: code.id,
      })),
    ),
  );
