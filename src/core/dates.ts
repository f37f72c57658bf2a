/**
 * Converts dates between the form for users and the form for the server, and calculates the time on the server's clock.
 */
import dayjs, { type ConfigType, type Dayjs } from 'dayjs';
import customParseFormat from 'dayjs/plugin/customParseFormat.js';

// Without this plugin, dayjs ignores the pattern when it reads a date from a text.
dayjs.extend(customParseFormat);

interface DateTimeFormats {
  readonly day: string;
  readonly time: string;
  /** The pattern for days that are shown but never typed, such as "2024-Jan-31". */
  readonly dayDisplayOnly: string;
}

const yearFirst = {
  day: 'YYYY-MM-DD',
  dayDisplayOnly: 'YYYY-MMM-DD',
};
const monthFirst = {
  day: 'MM-DD-YYYY',
  dayDisplayOnly: 'MMM-DD-YYYY',
};
const dayFirst = {
  day: 'DD-MM-YYYY',
  dayDisplayOnly: 'DD-MMM-YYYY',
};
const hours24 = { time: 'HH:mm' };
const hours12 = { time: 'hh:mm A' };

/** The patterns for each value of `isoDateTimeFormat`, a setting of the user's branch. */
const formatsBySetting = new Map<unknown, DateTimeFormats>([
  [1, { ...yearFirst, ...hours24 }],
  [2, { ...yearFirst, ...hours12 }],
  [3, { ...monthFirst, ...hours24 }],
  [4, { ...monthFirst, ...hours12 }],
  [5, { ...dayFirst, ...hours24 }],
  [6, { ...dayFirst, ...hours12 }],
]);
const defaultFormats: DateTimeFormats = { ...yearFirst, ...hours24 };

let formats = defaultFormats;

export function selectDateTimeFormats(setting: unknown): void {
  formats = formatsBySetting.get(setting) ?? defaultFormats;
}

export const i18nDateFormat = () => formats.day;
export const i18nDateFormatDisplayOnly = () => formats.dayDisplayOnly;
export const i18nTimeFormat = () => formats.time;

/** Formats a day such as "2024-01-31" for the user. */
export const showDate = (day: string): string => day && dayjs(day).format(formats.dayDisplayOnly);

/** Formats a time such as "08:30" for the user. */
export const showTime = (time: string): string => time && dayjs(`2000-01-01T${time}`).format(formats.time);

/** Adds months to the given date object. A month after January 31 is March 2 or 3, because February has no 31st day. */
export function addMonths(date: Date, months: number): Date {
  date.setMonth(date.getMonth() + months);
  return date;
}

/**
 * Reads a date in the given pattern, for example "DD/MM/YYYY". Returns undefined if the text has another form, or if
 * the day does not exist, as in "31/02/2029".
 */
export function readDate(text: string, pattern: string): Dayjs | undefined {
  const date = dayjs(text, pattern, true);
  return date.isValid() ? date : undefined;
}

const packed = { day: 'YYYY||MM||DD', minute: 'YYYY||MM||DD||HH||mm', second: 'YYYY||MM||DD||HH||mm||ss' };

/** Packs a date for the server and the local tables, for example as "2024||01||31||08||30". */
export function packDate(date: ConfigType, precision: keyof typeof packed = 'minute'): string {
  return dayjs(date).format(packed[precision]);
}

const packedText = /^(\d{4})\|\|(\d\d?)\|\|(\d\d?)(?:\|\|(\d\d?)\|\|(\d\d?)(?:\|\|(\d\d?))?)?$/;

/** Reads a packed date, with or without a time. Returns undefined for any other text. */
export function unpackDate(text: string | null | undefined): Dayjs | undefined {
  const found = packedText.exec(text ?? '');
  if (!found) return undefined;
  const [year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0] = found
    .slice(1)
    .map((field) => Number(field ?? 0));
  const date = new Date(year, month - 1, day, hour, minute, second);
  return date.getMonth() === month - 1 && date.getDate() === day ? dayjs(date) : undefined;
}

/** Returns the day of a packed date as "2024-01-31", or an empty text for any other text. */
export const packedDay = (text: string | null | undefined): string =>
  unpackDate(text)?.format('YYYY-MM-DD') ?? '';

/** True if the United States have daylight-saving time at the end of this day. */
export function dst(today = new Date()): boolean {
  const month = today.getMonth() + 1;
  const lastSunday = today.getDate() - today.getDay();
  if (month === 3) return lastSunday >= 8;
  if (month === 11) return lastSunday < 1;
  return month > 3 && month < 11;
}

const serverZones: Record<string, readonly [summer: number, winter: number]> = {
  EST: [-4, -5],
  MST: [-6, -7],
  PST: [-7, -8],
  AST: [-3, -4],
  YST: [-8, -9],
  HST: [-9, -10],
};
const centralTime = [-5, -6] as const;

/**
 * Returns a date that shows the day and the hour on the server's clock. For example, at 12:00 in New York, the result
 * for a server in Los Angeles is 9:00 in New York, which is three hours ago.
 */
export function convertToServerTimeZone(zoneName: string, now = new Date()): Dayjs {
  const [summer, winter] = serverZones[zoneName] ?? centralTime;
  const shifted = new Date(now.getTime() + (dst(now) ? summer : winter) * 3_600_000);
  return dayjs(shifted.toISOString().slice(0, -1));
}
