/** The notices that users have not read yet. See `bl/unreadNotices.ts`. */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { type Steps, tableChanges } from '../steps.ts';
import { unsentByItself } from '../unsentCases.ts';

export interface UnreadNotice {
  /** The id of the case that the notice is about, or 0. */
  readonly caseId: number;
  readonly number: number | null;
  readonly text: string;
  /** 1 if the notice says that the case was not sent. Such a notice is deleted once the case is sent. */
  readonly isOfUnsent: 0 | 1;
}

const { steps, ...operations } = tableChanges({
  /** Adds notices, and deletes equal ones. Of several notices that a case was not sent, only the newest is kept. */
  add: (userId: Id, notices: readonly UnreadNotice[]): Steps => [
    ...steps.remove(userId, notices),
    {
      sql: 'DELETE FROM unreadNotices WHERE userId = ? AND caseId = ? AND isOfUnsent = 1',
      data: notices.filter(({ isOfUnsent }) => isOfUnsent),
      params: [userId],
      properties: ['caseId'],
    },
    {
      sql: 'INSERT INTO unreadNotices (userId, caseId, number, text, isOfUnsent) VALUES (?, ?, ?, ?, ?)',
      data: notices,
      params: [userId],
      properties: ['caseId', 'number', 'text', 'isOfUnsent'],
    },
  ],

  remove: (userId: Id, notices: readonly UnreadNotice[]): Steps => [
    {
      sql: 'DELETE FROM unreadNotices WHERE userId = ? AND caseId = ? AND text = ?',
      data: notices,
      params: [userId],
      properties: ['caseId', 'text'],
    },
  ],

  removeUntrue: (userId: Id): Steps => [
    {
      sql: `
        DELETE FROM unreadNotices WHERE userId = ?1 AND isOfUnsent = 1
        AND caseId NOT IN (SELECT id FROM caseHeaders WHERE userId = ?1 AND (${unsentByItself.caseHeaders}))`,
      values: [userId],
    },
  ],
});

export const unreadNotices = {
  ...operations,
  steps,

  selectAll: (userId: Id): Promise<UnreadNotice[]> =>
    executeReader('customer', 'SELECT * FROM unreadNotices WHERE userId = ? ORDER BY rowid', [userId]),
};
