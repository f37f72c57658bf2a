/** The POs of a case by company, packed as the body of a JSON list: `"9||A1","83||null"`. */

interface CompanyPO {
  readonly companyId: string;
  readonly po: string;
}

/** A text that is no such list holds no company. */
export function readCompanyPOs(packed: string): CompanyPO[] {
  let entries: unknown;
  try {
    entries = JSON.parse(`[${packed}]`);
  } catch {
    return [];
  }
  return (entries as unknown[])
    .filter((entry) => typeof entry === 'string')
    .map((entry) => entry.split('||'))
    .map(([companyId = '', po = '']) => ({ companyId, po: po === 'null' ? '' : po }));
}

/** Each company's PO is a field of its own, which its user or somebody else may have changed. */
export const fieldOfPO = (companyId: string): string => `po||${companyId}`;

export const readPOFields = (packed: string): Readonly<Record<string, string>> =>
  Object.fromEntries(readCompanyPOs(packed).map(({ companyId, po }) => [fieldOfPO(companyId), po]));

/** A case can come with its one PO in the form of a company's. */
export function readSinglePO(po: string): string {
  const [first = '', second] = po.split('||');
  return second ?? first;
}

/** The entry of one company. Without a PO it is open. */
export const packCompanyPO = (companyId: string, po = ''): string =>
  JSON.stringify(`${companyId}||${po.trim() || 'null'}`);

export function changeCompanyPO(packed: string, companyId: string, po: string): string {
  return readCompanyPOs(packed)
    .map((entry) => (entry.companyId === companyId ? { companyId, po } : entry))
    .map((entry) => packCompanyPO(entry.companyId, entry.po))
    .join(',');
}
