/** The surgery days that a run of the case synchronisation covers, always whole days. */
import dayjs, { type ConfigType, type Dayjs } from 'dayjs';
import { defaultPreferences, setUp } from '../../database/session/setUp.ts';

export interface CaseWindow {
  /** Midnight of the first day. */
  readonly start: Dayjs;
  /** The last minute of the last day. */
  readonly end: Dayjs;
}

/** A surgery of the night before is still to be recorded. */
const daysBefore = (chosen: number): number => Math.max(chosen, dayjs().hour() < 12 ? 1 : 0);

/**
 * From and to the days given, as dates or as texts such as "20300115"; those of the preferences if one is missing, with
 * yesterday until noon.
 */
export function caseWindow(dateStart?: ConfigType, dateEnd?: ConfigType): CaseWindow {
  const { caseRangeStart, caseRangeEnd } = setUp.get() ?? defaultPreferences;
  const given = dateStart && dateEnd;
  const first = given ? dayjs(dateStart) : dayjs().subtract(daysBefore(caseRangeStart), 'day');
  const last = given ? dayjs(dateEnd) : dayjs().add(caseRangeEnd, 'day');
  return { start: first.startOf('day'), end: last.endOf('day').startOf('minute') };
}
