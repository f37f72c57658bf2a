/** What the hospital pays for each unit that was used in the open case. It is agreed here, and goes with the usage. */
import type { Id } from '../../core/id.ts';
import { type PriceCode, priceExceptionCodes } from '../../database/lists/priceExceptionCodes.ts';
import { hasCappedPrice, notesOf } from '../../database/usage/unitChanges.ts';
import { usage } from '../../database/usage/usage.ts';
import type { UsageLine } from '../../database/usage/usageReads.ts';
import { lockedFields } from '../case/lockedFields.ts';
import type { OpenCase } from '../case/openCase.ts';
import { change } from '../usage/usage.ts';

export interface UnitPrice {
  /** The unit's row. */
  readonly id: number;
  /** Nothing while the field is empty. */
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

/** Amounts in different currencies are never added. */
export const haveOneCurrency = (
  { currency }: OpenCase,
  lines: readonly Pick<UsageLine, 'currencyCode'>[],
): boolean => new Set([currency?.isoCode, ...lines.map(({ currencyCode }) => currencyCode)]).size === 1;

/** Each unit of a line begins with what the line says. */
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

/** "Not Applicable". */
export const isNoCode = (id: Id): boolean => Number(id) === 0;

/** The place of the first unit whose price nothing explains; -1 when there is none. */
export const findUnexplained = ({ unitListPrice }: UsageLine, units: readonly UnitPrice[]): number =>
  units.findIndex(({ sellingPrice, code }) => isNoCode(code.id) && sellingPrice !== Number(unitListPrice));

/** What a colleague has made of the other units meanwhile must not be taken back. */
export const changedUnits = (before: readonly UnitPrice[], units: readonly UnitPrice[]): UnitPrice[] =>
  units.filter(({ sellingPrice, notes, code }, place) => {
    const former = before[place];
    const isSame = former?.notes === notes && former.code.id === code.id;
    return !isSame || former.sellingPrice !== sellingPrice;
  });

/** Rejects when one of the units is not there any more, and then changes none. */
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
