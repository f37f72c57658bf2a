const isNumber = (po = '') => !['', 'null'].includes(po.replaceAll('"', '').trim());

/** Whether a hospital has sent its PO, or one of those that it owes to several companies: `"9||A1","83||null"`. */
export function hasPO(po: string | null): boolean {
  return (po ?? '').split(',').some((entry) => isNumber(entry.split('||').at(-1)));
}
