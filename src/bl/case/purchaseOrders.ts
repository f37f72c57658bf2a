/** The PO numbers of a case: one for the case, or one for each company that has orders in it. */
import { readCompanyPOs } from '../../core/companyPOs.ts';
import { settings } from '../../database/settings/settings.ts';
import type { OpenCase } from './openCase.ts';

export interface Company {
  readonly id: string;
  readonly name: string;
}

/**
 * The companies for which the case has POs; nothing where it has one PO. What is stored decides, since the customer may
 * have changed its way after the download. Without usage nobody has ordered yet.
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
  // The server has no order of its own.
  return companies.flat().sort((one, other) => one.name.localeCompare(other.name));
}

const isNumber = (po = '') => !['', 'null'].includes(po.replaceAll('"', '').trim());

/** Whether a hospital has sent its PO, or one of those that it owes to several companies: `"9||A1","83||null"`. */
export function hasPO(po: string | null): boolean {
  return (po ?? '').split(',').some((entry) => isNumber(entry.split('||').at(-1)));
}
