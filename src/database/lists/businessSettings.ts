/**
 * The companies of the manufacturer with their settings for orders and prices, and the e-mail addresses that can
 * receive the forms of a case. A company has one row for each address.
 */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { idList } from '../idList.ts';
import { referenceTable } from '../referenceTable.ts';
import { currentSession } from '../session/currentSession.ts';

export interface Company {
  /** The id of the company in price lines and POs. 0 stands for the standard recipients of the branch. */
  readonly id: number;
  readonly manufacturerId: number;
  readonly name: string;
  /** "true" or "false". The server sends switches as texts. */
  readonly active: string;
  readonly orderIntegrationEnabled?: string | null;
  readonly useHospitalSystemErp?: string | null;
  readonly requireDiscrepancyCodeForPriceOverride: string;
  readonly mobileAllowSetToZero: string;
  readonly emailId?: number | null;
  readonly emailIdValue?: string | null;
  readonly branchId?: number | null;
}

export interface Recipient {
  readonly emailId: number;
  readonly emailIdValue: string;
  readonly companyName: string;
}

const recipients = `
  SELECT DISTINCT emailId, emailIdValue, companyName FROM businessSettings
  WHERE userId = ? AND branchId = ? AND emailIdValue <> ''`;

export const businessSettings = {
  ...referenceTable<Company>({
    table: 'businessSettings',
    columns: [
      'manufacturerId',
      'id',
      'active',
      ['companyName', 'name'],
      'orderIntegrationEnabled',
      ['useHospitalSystemERP', 'useHospitalSystemErp'],
      'emailId',
      'emailIdValue',
      'branchId',
      'requireDiscrepancyCodeForPriceOverride',
      'mobileAllowSetToZero',
    ],
    removeError: 'businessSettings delete error',
  }),

  /**
   * Returns the people who can receive the forms of a case: for 'Standard', the standard recipients of the branch, and
   * for 'Companies', the recipients of the companies in `companyIds`, or of all companies if `companyIds` is empty.
   */
  async selectEmailIdByCompanyIds(
    userId: Id,
    companyIds: string,
    selection: string,
    branchId: Id,
  ): Promise<Recipient[]> {
    if (selection === 'Standard') {
      const sql = `${recipients} AND id = 0 ORDER BY emailIdValue`;
      return executeReader('customer', sql, [userId, branchId]);
    }
    if (selection !== 'Companies') return [];
    const order = 'ORDER BY companyName, emailIdValue';
    return companyIds
      ? executeReader('customer', `${recipients} AND id IN (SELECT value FROM json_each(?)) ${order}`, [
          userId,
          branchId,
          idList(companyIds),
        ])
      : executeReader('customer', `${recipients} AND id <> 0 ${order}`, [userId, branchId]);
  },

  async selectEmailIdByIds(emailIds: string): Promise<string[]> {
    const sql = `
      SELECT DISTINCT emailIdValue FROM businessSettings
      WHERE userId = ? AND emailId IN (SELECT value FROM json_each(?))
      ORDER BY emailIdValue`;
    const values = [currentSession.select().userId, idList(emailIds)];
    const rows = await executeReader<{ emailIdValue: string }>('customer', sql, values);
    return rows.map((row) => row.emailIdValue);
  },
};
