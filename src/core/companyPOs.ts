/**
 * Reads and changes the POs of a case in which the hospital gives a separate PO to each company whose items were used.
 * All POs are stored as one text, each after the id of its company: `"9||A1","83||null"`.
 */

interface CompanyPO {
  readonly companyId: string;
  readonly po: string;
}

/** Returns the id and the PO of each company, or an empty list for any other text, such as a single PO. */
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

/**
 * Returns the name of the field for one company's PO. Each PO is a separate field, so that two users can change the POs
 * of two companies at the same time.
 */
export const fieldOfPO = (companyId: string): string => `po||${companyId}`;

export const readPOFields = (packed: string): Readonly<Record<string, string>> =>
  Object.fromEntries(readCompanyPOs(packed).map(({ companyId, po }) => [fieldOfPO(companyId), po]));

/** Returns the PO of a case that has only one PO. The text may begin with the id of a company: "9||A1". */
export function readSinglePO(po: string): string {
  const [first = '', second] = po.split('||');
  return second ?? first;
}

/** Returns the entry for one company, such as `"9||A1"`, or `"9||null"` if the PO is missing. */
export const packCompanyPO = (companyId: string, po = ''): string =>
  JSON.stringify(`${companyId}||${po.trim() || 'null'}`);

export function changeCompanyPO(packed: string, companyId: string, po: string): string {
  return readCompanyPOs(packed)
    .map((entry) => (entry.companyId === companyId ? { companyId, po } : entry))
    .map((entry) => packCompanyPO(entry.companyId, entry.po))
    .join(',');
}
