/**
 * The days for which all cases of a view were downloaded. A view is "all", for example, or the id of a representative
 * whose cases are listed. On other days, cases may be missing on the device. When cases are deleted from the device,
 * their days are also deleted from this table.
 */
import type { Dayjs } from 'dayjs';
import { packDate } from '../../core/dates.ts';
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { idList } from '../idList.ts';
import { type Steps, tableChanges } from '../steps.ts';

export const loadedDays = {
  /** Returns a function that tells whether a day was downloaded with one of these views. */
  async select(userId: Id, views: readonly string[]): Promise<(day: Dayjs) => boolean> {
    const sql = 'SELECT day FROM loadedDays WHERE userId = ? AND view IN (SELECT value FROM json_each(?))';
    const rows = await executeReader<{ day: string }>('customer', sql, [userId, idList(views)]);
    const days = new Set(rows.map(({ day }) => day));
    return (day) => days.has(packDate(day.startOf('day')));
  },

  ...tableChanges({
    add: (userId: Id, view: string, days: readonly Dayjs[]): Steps => [
      {
        sql: 'INSERT OR IGNORE INTO loadedDays (userId, view, day) SELECT ?, ?, value FROM json_each(?)',
        values: [userId, view, idList(days.map((day) => packDate(day.startOf('day'))))],
      },
    ],

    removeByUser: (userId: Id): Steps => [
      { sql: 'DELETE FROM loadedDays WHERE userId = ?', values: [userId] },
    ],
  }),
};
