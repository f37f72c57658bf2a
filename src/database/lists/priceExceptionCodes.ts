/**
 * The reasons for a price that differs from the list price. The app adds the code 0 to each list, for prices without a
 * reason. `count` leaves out this code, like the server's own count.
 */
import type { Id } from '../../core/id.ts';
import { label } from '../../core/labels.ts';
import { executeReader } from '../commands.ts';
import { referenceTable } from '../referenceTable.ts';

interface PriceExceptionCode {
  readonly id: number;
  readonly name: string;
  readonly branchId: Id;
  /** "0" if the price lookup offers the code. */
  readonly type?: string | null;
  /** The id of the company that uses the code. Empty if all companies use it. */
  readonly businessUnitId?: Id | null;
}

export type PriceCode = Pick<PriceExceptionCode, 'id' | 'name'>;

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

  /** Returns one code for each name, preferably the code of the branch. */
  select(userId: Id, branchId: Id): Promise<PriceCode[]> {
    // SQLite takes the id from the row with the highest value of `max`, which is the row of the branch.
    const sql = `
      SELECT id, name, max(branchId = ?2) FROM priceExceptionCodes WHERE userId = ?1 GROUP BY name ORDER BY name`;
    return executeReader('customer', sql, [userId, branchId]);
  },

  /** Returns the codes that the price lookup offers for a company: its own codes and those for all companies. */
  selectPriceExceptionForPriceLookup(
    userId: Id,
    branchId: Id,
    businessUnitId: Id | null,
  ): Promise<PriceCode[]> {
    const sql = `
      SELECT id, name, max(branchId = ?2) FROM priceExceptionCodes
      WHERE userId = ?1
        AND (id = 0 AND type = '-1' OR type = '0' AND (businessUnitId = ?3 OR ifnull(businessUnitId, '') = ''))
      GROUP BY name ORDER BY lower(name)`;
    return executeReader('customer', sql, [userId, branchId, businessUnitId]);
  },

  async getPriceExceptionNameById(userId: Id, id: Id): Promise<string | undefined> {
    const sql = 'SELECT name FROM priceExceptionCodes WHERE userId = ? AND id = ? LIMIT 1';
    const [code] = await executeReader<PriceCode>('customer', sql, [userId, id]);
    return code?.name;
  },
};
