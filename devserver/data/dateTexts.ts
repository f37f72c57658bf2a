/**
 * The server's date texts: "YYYY||MM||DD||HH||mm||ss", or the beginning of such a text. Their alphabetical order is the
 * order in time, so they are compared as texts.
 */

const separator = '||';

function pad(value: number): string {
  return String(value).padStart(2, '0');
}

/** Returns the time of a surgery by the hospital's clock, without a time zone. */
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

/** Returns "YYYY-MM-DD HH:mm:ss" by the server's clock, which is in New York. */
export function serverClock(milliseconds: number): string {
  return easternClock.format(milliseconds);
}

export function serverStamp(milliseconds: number): string {
  return serverClock(milliseconds).replaceAll(/[-: ]/g, separator);
}

/** Converts the time of a surgery to "YYYY-MM-DDTHH:mm". */
export function isoMinute(text: string): string {
  const [year, month, day, hour = '00', minute = '00'] = text.split(separator);
  return `${year}-${month}-${day}T${hour}:${minute}`;
}

export function addDays(date: Date, days: number): Date {
  const moved = new Date(date);
  moved.setDate(moved.getDate() + days);
  return moved;
}

/** True if the text is between `start` and `end`. Both are included. An end without a time includes the whole day. */
export function isInside(text: string, start: string, end: string): boolean {
  return text.slice(0, start.length) >= start && text.slice(0, end.length) <= end;
}
