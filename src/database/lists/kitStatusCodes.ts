/** The states of a kit. The app only counts these codes, to compare their number with the number on the server. */
import { referenceTable } from '../referenceTable.ts';

export const kitStatusCodes = referenceTable<{ readonly id: number; readonly name: string }>({
  table: 'kitStatusCodes',
  columns: ['id', 'name'],
  removeError: [1099, 'msgErrorDownloadingKitStatus'],
});
