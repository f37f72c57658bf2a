/**
 * Which cases a purge takes: those of the user whose surgery lies outside the days to keep. Everything that goes
 * with a case asks the same question here, so that a case goes whole or stays whole.
 */
import dayjs, { type ConfigType } from 'dayjs';
import { packDate } from '../../core/dates.ts';
import type { Id } from '../../core/id.ts';
import type { SqlValue } from '../commands.ts';
import { unsent } from '../unsentCases.ts';
import { caseInUse } from './caseInUse.ts';

/** Days that stay although they lie outside, with their first and their last minute. */
export interface SparedDays {
  readonly start: ConfigType;
  readonly end: ConfigType;
}

/**
 * For the statements below, in whose transaction this must be called. The bounds are the last day that goes before the
 * days to keep, and the first that goes after them.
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

/** A case in which its user has something unsaved is as good as open. */
export const isOutside = `(id <> ?6 AND ${isTimeOutside('procDateTime')}
  AND id NOT IN (SELECT caseId FROM caseEntries WHERE userId = ?1))`;

/** Nobody can say of these any more what cases they have. */
export const removeLoadedDays = `DELETE FROM loadedDays WHERE userId = ?1 AND ${isTimeOutside('day')}`;

/** Ids of the user's cases that go. */
export const goingCases = `
  SELECT id FROM caseHeaders WHERE userId = ?1 AND ${isOutside} AND NOT (${unsent.caseHeaders})`;
