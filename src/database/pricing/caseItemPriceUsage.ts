/**
 * The prices of used units. Only the prices of one case are stored: the case for which they were loaded last. Each line
 * contains the unit's price on the server, the price from the hospital's contracts, and the user's choice. A line with
 * an `updatedPrice` counts as changed.
 */
import type { Id } from '../../core/id.ts';
import { executeReader, type SqlValue } from '../commands.ts';
import { replaceRows, type Steps, tableChanges } from '../steps.ts';

/** The price of a used unit as the server sends it. */
export interface ServerPrice {
  /** The server's id of the used unit. */
  readonly caseUsageItemId: number;
  readonly catalog: string;
  readonly description?: string | null;
  readonly lotCode?: string | null;
  readonly price: number | string;
  readonly contractName?: string | null;
  readonly businessUnitId?: Id | null;
  readonly discrepancyCode?: Id | null;
  readonly showCasePricingType?: unknown;
}

/** The price that the hospital's contracts set for a used unit. */
export interface ContractPrice {
  readonly catalog: string;
  readonly caseUsageItemId: string;
  /** Null if no contract sets a price. */
  readonly updatedPrice: string | null;
  readonly priceLookedup: string;
  readonly contractName: string;
  readonly businessUnitId: string;
  readonly discrepancyCode: Id;
  readonly capTypeId: string;
  readonly capItemType: string;
  readonly capCaseUsageItemId: string;
  readonly priceLookupPrice: string;
  readonly upChargeValue: string;
  readonly tierIndex: string;
  readonly tierIndexUI: string;
  readonly isPriceLookUp: string;
  readonly capItemTypeAndDescription: string;
}

type Stored<Columns extends string> = { readonly [Column in Columns]: string | number | null };

export interface PriceLine
  extends Stored<Exclude<keyof ContractPrice, 'catalog' | 'caseUsageItemId' | 'contractName'>> {
  readonly caseUsageItemId: number;
  readonly catalog: string;
  readonly description: string | null;
  readonly lotCode: string | null;
  readonly price: number;
  readonly contractName: string | null;
  /** "true" if the user must answer questions about the case before the price can be looked up. */
  readonly showCasePricingType: string;
}

/** A line with the name and the settings of the unit's company. */
export interface NamedPriceLine extends PriceLine {
  readonly companyName: string | null;
  readonly requireDiscrepancyCodeForPriceOverride: string | null;
  readonly mobileAllowSetToZero: string | null;
  /** The name of the discrepancy code, which is the reason for the price. */
  readonly name: string | null;
  readonly rfid: string;
  readonly currencyCode: string;
}

const serverColumns = [
  'caseUsageItemId',
  'catalog',
  'description',
  'lotCode',
  'price',
  'contractName',
  'businessUnitId',
  'discrepancyCode',
  'showCasePricingType',
] as const;

const contractColumns = [
  'updatedPrice',
  'contractName',
  'businessUnitId',
  'discrepancyCode',
  'priceLookedup',
  'capTypeId',
  'capItemType',
  'capCaseUsageItemId',
  'priceLookupPrice',
  'upChargeValue',
  'tierIndex',
  'tierIndexUI',
  'isPriceLookUp',
  'capItemTypeAndDescription',
] as const satisfies readonly (keyof ContractPrice)[];

const ofLine = 'userId = ? AND caseUsageItemId = ?';
const ofCase = 'userId = ? AND caseId = ?';

const save = (userId: Id, caseId: Id, prices: readonly ServerPrice[]): Steps => [
  replaceRows(
    'caseItemPriceUsage',
    { userId, caseId },
    serverColumns,
    prices.map((price) => ({
      ...price,
      contractName: price.contractName ?? '',
      businessUnitId: price.businessUnitId ?? '',
      discrepancyCode: price.discrepancyCode || 0,
      showCasePricingType: String(price.showCasePricingType ?? false),
    })),
  ),
];

const changes = tableChanges({
  /** Stores the server's prices. Deletes the user's choice and the contract price of each unit with a new price. */
  save,

  /** Replaces all stored lines, even those of other cases, with the server's prices. */
  replaceAll: (userId: Id, caseId: Id, prices: readonly ServerPrice[]): Steps => [
    { sql: 'DELETE FROM caseItemPriceUsage' },
    ...save(userId, caseId, prices),
  ],

  /** Ignores a price if its catalog number is not the catalog number of the line. */
  updateMultiplePrices: (userId: Id, prices: readonly ContractPrice[]): Steps => [
    {
      sql: `
        UPDATE caseItemPriceUsage SET ${contractColumns.map((column) => `${column} = ?`).join(', ')}
        WHERE caseUsageItemId = ? AND catalog = ? AND userId = ?`,
      data: prices,
      properties: [...contractColumns, 'caseUsageItemId', 'catalog'],
      customParams: [userId],
    },
  ],

  /** If `price` is null, the line no longer counts as changed. */
  updateNewSellingPriceToItem: (
    userId: Id,
    price: number | null,
    caseUsageItemId: Id,
    discrepancyCode: SqlValue,
  ): Steps => [
    {
      sql: `UPDATE caseItemPriceUsage SET updatedPrice = ?, discrepancyCode = ? WHERE ${ofLine}`,
      values: [price, discrepancyCode, userId, caseUsageItemId],
    },
  ],

  /** Sets prices to zero, and deletes the discrepancy codes, except for lines with cap type 1 or 3. */
  updateNewSellingPriceToItemZeroAll: (
    userId: Id,
    lines: readonly Pick<PriceLine, 'caseUsageItemId'>[],
  ): Steps => [
    {
      sql: `
        UPDATE caseItemPriceUsage SET
          updatedPrice = 0.0, discrepancyCode = iif(capTypeId IN (1, 3), discrepancyCode, '')
        WHERE ${ofLine}`,
      data: lines,
      params: [userId],
      properties: ['caseUsageItemId'],
    },
  ],

  /** Restores the discrepancy codes from the usage, after the user has discarded the choices. */
  updateDiscrepancyOnBack: (caseId: Id, userId: Id): Steps => [
    {
      sql: `
        UPDATE caseItemPriceUsage SET discrepancyCode = usage.priceException FROM usage
        WHERE usage.userId = caseItemPriceUsage.userId AND usageItemId = caseUsageItemId
          AND caseItemPriceUsage.userId = ? AND caseItemPriceUsage.caseId = ?`,
      values: [userId, caseId],
    },
  ],

  updatePriceByCaseId: (userId: Id, caseId: Id): Steps => [
    { sql: `UPDATE caseItemPriceUsage SET updatedPrice = NULL WHERE ${ofCase}`, values: [userId, caseId] },
  ],

  updateDiscrepancyCodeByCaseId: (userId: Id, caseId: Id): Steps => [
    {
      sql: `UPDATE caseItemPriceUsage SET discrepancyCode = 0 WHERE ${ofCase} AND discrepancyCode = ''`,
      values: [userId, caseId],
    },
  ],
});

export const caseItemPriceUsage = {
  ...changes,

  select: (userId: Id, caseId: Id): Promise<PriceLine[]> =>
    executeReader('customer', `SELECT * FROM caseItemPriceUsage WHERE ${ofCase}`, [userId, caseId]),

  /**
   * Returns the lines whose units are on the device. The tables of companies and codes have a row for each branch, so
   * the result is grouped to contain each line once.
   */
  selectUsageItems(userId: Id, caseId: Id): Promise<NamedPriceLine[]> {
    const sql = `
      SELECT line.*, companyName, requireDiscrepancyCodeForPriceOverride, mobileAllowSetToZero, name, rfid,
        usage.currencyCode
      FROM caseItemPriceUsage AS line
      JOIN usage ON usage.userId = line.userId AND usageItemId = caseUsageItemId
      LEFT JOIN businessSettings AS company ON company.userId = line.userId AND company.id = line.businessUnitId
      LEFT JOIN priceExceptionCodes AS code ON code.userId = line.userId AND code.id = discrepancyCode
      WHERE line.userId = ? AND line.caseId = ?
      GROUP BY caseUsageItemId
      ORDER BY line.catalog`;
    return executeReader('customer', sql, [userId, caseId]);
  },

  /** True if the unit of at least one line is not on the device. */
  async lacksUsage(userId: Id, caseId: Id): Promise<boolean> {
    const sql = `
      SELECT 1 FROM caseItemPriceUsage
      WHERE userId = ?1 AND caseId = ?2 AND caseUsageItemId NOT IN (
        SELECT usageItemId FROM usage WHERE userId = ?1 AND usageItemId > 0)
      LIMIT 1`;
    return (await executeReader('customer', sql, [userId, caseId])).length > 0;
  },

  /** Returns the lines that count as changed. Only these lines are sent. */
  selectUnitPriceUpdateMark(userId: Id, caseId: Id): Promise<PriceLine[]> {
    const sql = `
      SELECT * FROM caseItemPriceUsage WHERE ${ofCase} AND updatedPrice IS NOT NULL ORDER BY caseUsageItemId`;
    return executeReader('customer', sql, [userId, caseId]);
  },
};
