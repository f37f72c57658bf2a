/** Where a kit is. The screens only count these codes. */
import { referenceTable } from '../referenceTable.ts';

export const kitStatusCodes = referenceTable<{ readonly id: number; readonly name: string }>({
  table: 'kitStatusCodes',
  columns: ['id', 'name'],
  removeError: [1099, 'msgErrorDownloadingKitStatus'],
});
