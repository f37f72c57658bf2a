/** Reads and changes single columns of a case in `caseHeaders` or `caseDetailFull`. */
import type { Id } from '../../core/id.ts';
import { executeReader, type SqlValue } from '../commands.ts';
import { columnNames } from '../schema/tables.ts';
import { setColumns } from '../setColumns.ts';
import type { Steps } from '../steps.ts';
import { type CaseColumns, surgeryTimestamp } from './caseRecords.ts';

export type ColumnValues<Row> = { readonly [Column in keyof Row]?: SqlValue };

export function caseRow<Row>(table: 'caseHeaders' | 'caseDetailFull') {
  const names = columnNames(table);

  function change(userId: Id, caseId: Id, columns: ColumnValues<Row>): Steps {
    const { sql, values } = setColumns(table, columns);
    const where = 'WHERE userId = ? AND id = ?';
    return [{ sql: `UPDATE ${table} SET ${sql} ${where}`, values: [...values, userId, caseId] }];
  }

  return {
    change,

    /**
     * Changes the given columns. Columns that this table does not have are ignored. A new surgery time also changes
     * `timestamp`.
     */
    changeOwn(userId: Id, caseId: Id, columns: CaseColumns): Steps {
      const { procDateTime } = columns;
      const all = {
        ...columns,
        ...(procDateTime !== undefined && { timestamp: surgeryTimestamp(procDateTime) ?? 0 }),
      };
      const own = Object.entries(all).filter(([name]) => names.includes(name));
      return own.length > 0 ? change(userId, caseId, Object.fromEntries(own) as ColumnValues<Row>) : [];
    },

    /** Returns undefined if the user has no row for the case. */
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
