/** Changes and reads single columns of a case, in the two tables that hold one row for each user and case. */
import type { Id } from '../../core/id.ts';
import { executeReader, type SqlValue } from '../commands.ts';
import { setColumns } from '../setColumns.ts';
import type { Steps } from '../steps.ts';

export type ColumnValues<Row> = { readonly [Column in keyof Row]?: SqlValue };

export function caseRow<Row>(table: 'caseHeaders' | 'caseDetailFull') {
  return {
    change(userId: Id, caseId: Id, columns: ColumnValues<Row>): Steps {
      const { sql, values } = setColumns(table, columns);
      const where = 'WHERE userId = ? AND id = ?';
      return [{ sql: `UPDATE ${table} SET ${sql} ${where}`, values: [...values, userId, caseId] }];
    },

    /** Nothing when the user has no row of the case. */
    async selectColumn<C extends keyof Row & string>(
      column: C,
      userId: Id,
      caseId: Id,
    ): Promise<Row[C] | undefined> {
      const sql = `SELECT ${column} FROM ${table} WHERE userId = ? AND id = ?`;
      const [row] = await executeReader<Pick<Row, C>>('customer', sql, [userId, caseId]);
      return row?.[column];
    },
  };
}
