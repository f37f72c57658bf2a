/** The purchase orders (POs) of a case by company, packed like the items of a JSON list: `"9||A1","83||null"`. */

interface CompanyPO {
  readonly companyId: string;
  readonly po: string;
}

/** Returns an empty list if the text is not packed in this way. */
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

/** Returns the field name of one company's PO. Separate fields let two people change different POs. */
export const fieldOfPO = (companyId: string): string => `po||${companyId}`;

export const readPOFields = (packed: string): Readonly<Record<string, string>> =>
  Object.fromEntries(readCompanyPOs(packed).map(({ companyId, po }) => [fieldOfPO(companyId), po]));

/** Reads the PO of a case that has only one. It may be packed like the PO of a company: "9||A1". */
export function readSinglePO(po: string): string {
  const [first = '', second] = po.split('||');
  return second ?? first;
}

/** Packs the PO of one company. A missing PO is packed as "null". */
export const packCompanyPO = (companyId: string, po = ''): string =>
  JSON.stringify(`${companyId}||${po.trim() || 'null'}`);

export function changeCompanyPO(packed: string, companyId: string, po: string): string {
  return readCompanyPOs(packed)
    .map((entry) => (entry.companyId === companyId ? { companyId, po } : entry))
    .map((entry) => packCompanyPO(entry.companyId, entry.po))
    .join(',');
}
