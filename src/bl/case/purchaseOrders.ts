/** The POs of a case. A case has a single PO, or a separate PO for each company whose items were used. */
import { readCompanyPOs } from '../../core/companyPOs.ts';
import { settings } from '../../database/settings/settings.ts';
import type { OpenCase } from './openCase.ts';

export interface Company {
  readonly id: string;
  readonly name: string;
}

/**
 * Returns the companies that have separate POs in the case, or undefined if the case has a single PO. The stored POs
 * show which of the two applies. The customer's setting is used only if no PO is stored, because it may have changed
 * since the download. If the case has no usage, the list is empty.
 */
export async function selectOrderingCompanies(openCase: OpenCase): Promise<Company[] | undefined> {
  const { userId, record, original, usageStatus } = openCase;
  const orders = readCompanyPOs(record.po);
  if (orders.length === 0) {
    const hasOnePO = `${record.po}${original.po}` !== '';
    if (hasOnePO || !(await settings.selectManufacturerBusinessIO(userId))) return undefined;
  }
  if (usageStatus === 0) return [];
  const companies = await Promise.all(
    orders.map(async ({ companyId }) => {
      const [company] = await settings.selectCompanyNameById(userId, companyId);
      return company ? [{ id: companyId, name: company.companyName }] : [];
    }),
  );
  // The server sends the companies in any order.
  return companies.flat().sort((one, other) => one.name.localeCompare(other.name));
}

const isNumber = (po = '') => !['', 'null'].includes(po.replaceAll('"', '').trim());

/**
 * True if the hospital has sent its PO, or at least one of several. `po` is for example "A1" or `"9||A1","83||null"`.
 */
export function hasPO(po: string | null): boolean {
  return (po ?? '').split(',').some((entry) => isNumber(entry.split('||').at(-1)));
}
