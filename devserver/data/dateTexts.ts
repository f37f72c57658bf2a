/**
 * The server's date texts: "YYYY||MM||DD||HH||mm||ss", or the beginning of it. They sort as the moments do, so
 * ranges are compared as texts.
 */

const separator = '||';

function pad(value: number): string {
  return String(value).padStart(2, '0');
}

/** Surgery times are the clock on the wall of the hospital; no time zone is applied to them. */
export function localMinuteText(date: Date): string {
  return [localDayText(date), pad(date.getHours()), pad(date.getMinutes())].join(separator);
}

function localDayText(date: Date): string {
  return [date.getFullYear(), pad(date.getMonth() + 1), pad(date.getDate())].join(separator);
}

const easternClock = new Intl.DateTimeFormat('sv-SE', {
  timeZone: 'America/New_York',
  dateStyle: 'short',
  timeStyle: 'medium',
});

/** "YYYY-MM-DD HH:mm:ss" on the server's clock, which stands in the zone "EST" with its summer time. */
export function serverClock(milliseconds: number): string {
  return easternClock.format(milliseconds);
}

export function serverStamp(milliseconds: number): string {
  return serverClock(milliseconds).replaceAll(/[-: ]/g, separator);
}

/** "YYYY-MM-DDTHH:mm" of a surgery time. */
export function isoMinute(text: string): string {
  const [year, month, day, hour = '00', minute = '00'] = text.split(separator);
  return `${year}-${month}-${day}T${hour}:${minute}`;
}

export function addDays(date: Date, days: number): Date {
  const moved = new Date(date);
  moved.setDate(moved.getDate() + days);
  return moved;
}

/** Both ends count as inside; an end without a time means the whole day. */
export function isInside(text: string, start: string, end: string): boolean {
  return text.slice(0, start.length) >= start && text.slice(0, end.length) <= end;
}
