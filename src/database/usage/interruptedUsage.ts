/**
 * Used units that a user had recorded or removed without saving the case, when he was signed out or the phone ended the app.
 * The interruption has saved them, so going back does not undo them. Their user is told so whenever he leaves the case, until he
 * saves it himself.
 */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { type Steps, tableChanges } from '../steps.ts';
import type { UsageRow } from './usageReads.ts';

export interface InterruptedUnit extends Pick<UsageRow, 'catalog' | 'lotCode'> {
  readonly isRemoved: 0 | 1;
}

const keep = (table: 'usage' | 'removedUsage', isRemoved: 0 | 1) => `
  INSERT INTO interruptedUsage (userId, caseId, catalog, lotCode, isRemoved)
  SELECT userId, caseId, catalog, lotCode, ${isRemoved} FROM ${table} WHERE userId = ? AND isSaved = 0`;

export const interruptedUsage = {
  ...tableChanges({
    /** For a user who has no case open. */
    saveAll: (userId: Id): Steps =>
      [
        keep('usage', 0),
        keep('removedUsage', 1),
        'UPDATE usage SET isSaved = 1 WHERE userId = ?',
        'UPDATE removedUsage SET isSaved = 1 WHERE userId = ?',
        'DELETE FROM unchangedUsage WHERE userId = ?',
      ].map((sql) => ({ sql, values: [userId] })),

    removeByCaseId: (userId: Id, caseId: Id): Steps => [
      { sql: 'DELETE FROM interruptedUsage WHERE userId = ? AND caseId = ?', values: [userId, caseId] },
    ],
  }),

  select: (userId: Id, caseId: Id): Promise<InterruptedUnit[]> =>
    executeReader('customer', 'SELECT * FROM interruptedUsage WHERE userId = ? AND caseId = ?', [
      userId,
      caseId,
    ]),
};
