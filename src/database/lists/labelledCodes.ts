/** The operations that several lists of codes share. The names of these codes are shown in the user's language. */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { referenceTable } from '../referenceTable.ts';

export interface LabelledCode {
  readonly id: number;
  /** The server's own text. */
  readonly name: string;
  /** The key of the label that is shown instead of `name`. */
  readonly label_key: string | null;
}

export function labelledCodes(table: 'caseStatusCodes' | 'caseCancelCodes' | 'caseShipmentStatusCodes') {
  return {
    ...referenceTable<LabelledCode>({
      table,
      columns: ['id', 'name', 'label_key'],
      removeError: [1096, 'msgErrorDownloadingCaseStatus'],
    }),

    select(userId: Id): Promise<(LabelledCode & { userId: number })[]> {
      const sql = `SELECT userId, id, name, label_key FROM ${table} WHERE userId = ? ORDER BY id`;
      return executeReader('customer', sql, [userId]);
    },
  };
}
