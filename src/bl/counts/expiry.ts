/** Reads the expiry date of a counted unit, which barcodes contain as YYMMDD. Day 00 is the last day of the month. */
import dayjs, { type Dayjs } from 'dayjs';

export interface Expiry {
  readonly date: Dayjs;
  /** Negative after the expiry date. */
  readonly days: number;
  readonly state: 'expired' | 'warning' | 'good';
}

/** Returns undefined if the unit has no expiry date. The warning begins `cutoff` days before this date. */
export function readExpiry(expirationDate: string, cutoff: number, now = new Date()): Expiry | undefined {
  if (!expirationDate) return undefined;
  const [year = 0, month = 0, day = 0] = (expirationDate.match(/\d\d/g) ?? []).map(Number);
  const date = dayjs(day === 0 ? new Date(2000 + year, month, 0) : new Date(2000 + year, month - 1, day));
  // Round, because a day has 23 or 25 hours when the clocks change.
  const days = Math.round(date.diff(dayjs(now).startOf('day'), 'day', true));
  return { date, days, state: days <= 0 ? 'expired' : days <= cutoff ? 'warning' : 'good' };
}
