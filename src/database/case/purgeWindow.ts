/**
 * Selects the cases that a purge deletes: all cases whose surgery is not on one of the days to keep. All tables use
 * these conditions, so that a case is deleted completely or not at all.
 */
import dayjs, { type ConfigType } from 'dayjs';
import { packDate } from '../../core/dates.ts';
import type { Id } from '../../core/id.ts';
import type { SqlValue } from '../commands.ts';
import { unsent } from '../unsentCases.ts';
import { caseInUse } from './caseInUse.ts';

/** Additional days whose cases are kept, from the first minute (`start`) to the last minute (`end`). */
export interface SparedDays {
  readonly start: ConfigType;
  readonly end: ConfigType;
}

/**
 * Returns the values for the SQL conditions below. The days between `lower` and `upper` are kept. Must be called inside
 * the transaction, because the user may open a case while the transaction waits.
 */
export function outsideDays(
  userId: Id,
  lower: ConfigType,
  upper: ConfigType,
  spared?: SparedDays,
): readonly SqlValue[] {
  const first = dayjs(lower).add(1, 'day').startOf('day');
  const last = dayjs(upper).startOf('day').subtract(1, 'minute');
  const days = [first, last, spared?.start ?? first, spared?.end ?? last];
  return [userId, ...days.map((day) => packDate(day)), caseInUse.id()];
}

const isTimeOutside = (time: string) =>
  `ifnull(${time}, '') NOT BETWEEN ?2 AND ?3 AND ifnull(${time}, '') NOT BETWEEN ?4 AND ?5`;

/** True for cases to delete. The open case (`?6`) and cases with unsaved entries are always kept. */
export const isOutside = `(id <> ?6 AND ${isTimeOutside('procDateTime')}
  AND id NOT IN (SELECT caseId FROM caseEntries WHERE userId = ?1))`;

/** The device no longer has all cases of the purged days. */
export const removeLoadedDays = `DELETE FROM loadedDays WHERE userId = ?1 AND ${isTimeOutside('day')}`;

export const goingCases = `
  SELECT id FROM caseHeaders WHERE userId = ?1 AND ${isOutside} AND NOT (${unsent.caseHeaders})`;
