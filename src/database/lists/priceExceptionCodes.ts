/**
 * The reasons for a price that differs from the list. The device adds a code of its own, 0, for a difference without
 * a reason; it is stored with every list and never counted.
 */
import type { Id } from '../../core/id.ts';
import { label } from '../../core/labels.ts';
import { referenceTable } from '../referenceTable.ts';

interface PriceExceptionCode {
  readonly id: number;
  readonly name: string;
  readonly branchId: Id;
  /** "0": offered in the price lookup. */
  readonly type?: string | null;
  /** The company that it applies to; missing for every company. */
  readonly businessUnitId?: Id | null;
}

type List = readonly PriceExceptionCode[] | null | undefined;

const withLocalCode = (codes: List): PriceExceptionCode[] => [
  ...(codes ?? []),
  { id: 0, name: label('txt_not_applicable'), branchId: '', type: '-1' },
];

const table = referenceTable<PriceExceptionCode>({
  table: 'priceExceptionCodes',
  columns: ['id', 'name', 'branchId', 'type', 'businessUnitId'],
  removeError: [1102, 'msgErrorDownloadingPriceExceptionCodes'],
});

export const priceExceptionCodes = {
  ...table,
  saveMultiple: (userId: Id, codes: List) => table.saveMultiple(userId, withLocalCode(codes)),
  replaceAll: (userId: Id, codes: List) => table.replaceAll(userId, withLocalCode(codes)),
};
