/**
 * Which cases a purge takes: those of the user whose surgery lies outside the days to keep. Everything that goes
 * with a case asks the same question here, so that a case goes whole or stays whole.
 */
import dayjs, { type ConfigType } from 'dayjs';
import type { Id } from '../../core/id.ts';
import type { SqlValue } from '../commands.ts';
import { unsent } from '../unsentCases.ts';

/** Days that stay although they lie outside, with their first and their last minute. */
export interface SparedDays {
  readonly start: ConfigType;
  readonly end: ConfigType;
}

/**
 * For the statements below. The bounds are the last day that goes before the days to keep, and the first that
 * goes after them.
 */
export function outsideDays(
  userId: Id,
  lower: ConfigType,
  upper: ConfigType,
  spared?: SparedDays,
): readonly SqlValue[] {
  const first = dayjs(lower).add(1, 'day').startOf('day').valueOf();
  const last = dayjs(upper).startOf('day').valueOf() - 1;
  const others = spared ? [dayjs(spared.start).valueOf(), dayjs(spared.end).valueOf()] : [first, last];
  return [userId, first, last, ...others];
}

export const isOutside = `(
  CAST(timestamp AS INTEGER) NOT BETWEEN ?2 AND ?3 AND CAST(timestamp AS INTEGER) NOT BETWEEN ?4 AND ?5)`;

/** Ids of the user's cases that go. */
export const goingCases = `
  SELECT id FROM caseHeaders WHERE userId = ?1 AND ${isOutside} AND NOT (${unsent.caseHeaders})`;
