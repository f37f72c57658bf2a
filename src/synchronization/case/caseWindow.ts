/** Determines the range of surgery days that a sync covers. */
import dayjs, { type ConfigType, type Dayjs } from 'dayjs';
import { defaultPreferences, setUp } from '../../database/session/setUp.ts';

export interface CaseWindow {
  /** Midnight of the first day. */
  readonly start: Dayjs;
  /** The last minute of the last day. */
  readonly end: Dayjs;
}

/**
 * Returns the number of past days to include. Before noon, this is at least one day, so that the user can still record
 * the usage of last night's surgeries.
 */
const daysBefore = (chosen: number): number => Math.max(chosen, dayjs().hour() < 12 ? 1 : 0);

/**
 * Returns the range between two days, given as dates or as texts such as "20300115". If one of the days is missing,
 * returns the range from the user's preferences.
 */
export function caseWindow(dateStart?: ConfigType, dateEnd?: ConfigType): CaseWindow {
  const { caseRangeStart, caseRangeEnd } = setUp.get() ?? defaultPreferences;
  const given = dateStart && dateEnd;
  const first = given ? dayjs(dateStart) : dayjs().subtract(daysBefore(caseRangeStart), 'day');
  const last = given ? dayjs(dateEnd) : dayjs().add(caseRangeEnd, 'day');
  return { start: first.startOf('day'), end: last.endOf('day').startOf('minute') };
}
