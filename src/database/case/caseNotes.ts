/** The notes of each case, from the server. Notes that the server no longer lists are kept. */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { replaceRows, type Steps, tableChanges } from '../steps.ts';

export interface CaseNote {
  readonly noteId: Id;
  readonly changedBy: string | null;
  /** The time of the last change according to the server's clock, packed as "2024||01||31||08||30||00". */
  readonly changedDate: string | null;
  readonly notes: string | null;
}

interface CaseNoteRow {
  readonly userId: number;
  readonly noteId: number;
  readonly caseId: number;
  readonly changedBy: string | null;
  readonly changedByDate: string | null;
  readonly notes: string | null;
}

const changes = tableChanges({
  update: (userId: Id, caseId: Id, notes: readonly CaseNote[] | null | undefined): Steps => [
    replaceRows(
      'caseNotes',
      { userId, caseId },
      ['noteId', 'changedBy', 'changedByDate', 'notes'],
      notes?.map((note) => ({ ...note, changedByDate: note.changedDate })),
    ),
  ],
});

export const caseNotes = {
  ...changes,

  select(userId: Id, caseId: Id): Promise<CaseNoteRow[]> {
    const sql = 'SELECT * FROM caseNotes WHERE userId = ? AND caseId = ? ORDER BY noteId';
    return executeReader('customer', sql, [userId, caseId]);
  },
};
