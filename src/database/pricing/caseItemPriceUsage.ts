/**
 * The server's prices of the used units of one case, that whose prices were loaded last, beside what contracts and caps
 * give, and what the user has chosen. A line counts as changed while it has an `updatedPrice`.
 */
import type { Id } from '../../core/id.ts';
import { executeReader, type SqlValue } from '../commands.ts';
import { replaceRows, type Steps, tableChanges } from '../steps.ts';

/** As the server sends it. */
export interface ServerPrice {
  /** The server's id of the usage line. */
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

/** What the server makes of a line under the contracts of the hospital. Texts, as they came. */
export interface ContractPrice {
  readonly catalog: string;
  readonly caseUsageItemId: string;
  /** Nothing where neither a cap nor a contract gives one. */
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
  /** "true" or "false", as the company's switches. */
  readonly showCasePricingType: string;
}

/** With the names and switches that belong to it. */
export interface NamedPriceLine extends PriceLine {
  readonly companyName: string | null;
  readonly requireDiscrepancyCodeForPriceOverride: string | null;
  readonly mobileAllowSetToZero: string | null;
  /** Of the discrepancy code. */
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
  /** Choices and contract prices of these lines are gone then. */
  save,

  /** In the place of all lines, whichever case they belong to. */
  replaceAll: (userId: Id, caseId: Id, prices: readonly ServerPrice[]): Steps => [
    { sql: 'DELETE FROM caseItemPriceUsage' },
    ...save(userId, caseId, prices),
  ],

  /** A price of another catalog number than that of its line changes nothing. */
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

  /** Without a price the line is as unchanged. */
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

  /** Caps of these types keep their code, whatever the price. */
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

  /** What the pages entered for the units counts again. */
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

  /** Those whose units are on the device. Companies and codes stand once for each branch, a line stands once. */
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

  /** Whether one of the lines has no unit on the device. */
  async lacksUsage(userId: Id, caseId: Id): Promise<boolean> {
    const sql = `
      SELECT 1 FROM caseItemPriceUsage
      WHERE userId = ?1 AND caseId = ?2 AND caseUsageItemId NOT IN (
        SELECT usageItemId FROM usage WHERE userId = ?1 AND usageItemId > 0)
      LIMIT 1`;
    return (await executeReader('customer', sql, [userId, caseId])).length > 0;
  },

  /** The changed lines. */
  selectUnitPriceUpdateMark(userId: Id, caseId: Id): Promise<PriceLine[]> {
    const sql = `
      SELECT * FROM caseItemPriceUsage WHERE ${ofCase} AND updatedPrice IS NOT NULL ORDER BY caseUsageItemId`;
    return executeReader('customer', sql, [userId, caseId]);
  },
};
