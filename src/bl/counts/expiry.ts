/** Whether a counted unit may still be used, by the date of its barcode: YYMMDD, where day 00 is the last of the month. */
import dayjs, { type Dayjs } from 'dayjs';

export interface Expiry {
  readonly date: Dayjs;
  /** Until that day; 0 on it, negative after it. */
  readonly days: number;
  /** "warning": the unit expires within the days that the company wants to be told of. */
  readonly state: 'expired' | 'warning' | 'good';
}

/** Nothing for a unit without a date. */
export function readExpiry(expirationDate: string, cutoff: number, now = new Date()): Expiry | undefined {
  if (!expirationDate) return undefined;
  const [year = 0, month = 0, day = 0] = (expirationDate.match(/\d\d/g) ?? []).map(Number);
  const date = dayjs(day === 0 ? new Date(2000 + year, month, 0) : new Date(2000 + year, month - 1, day));
  // A day may have an hour more or less than others.
  const days = Math.round(date.diff(dayjs(now).startOf('day'), 'day', true));
  return { date, days, state: days <= 0 ? 'expired' : days <= cutoff ? 'warning' : 'good' };
}
