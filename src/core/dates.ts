/**
 * Dates as users read them and as the server stores them, and the time on the server's clock. Screens format and parse
 * dates with dayjs and the patterns from this file.
 */
import dayjs, { type ConfigType, type Dayjs } from 'dayjs';
import customParseFormat from 'dayjs/plugin/customParseFormat.js';

// Without this plugin dayjs ignores the pattern when it parses a text.
dayjs.extend(customParseFormat);

interface DateTimeFormats {
  readonly day: string;
  readonly time: string;
  /** With the short name of the month: "2024-Jan-31". */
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

/** The keys are the values of the branch setting `isoDateTimeFormat`. */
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

/** Formats a day ("YYYY-MM-DD") for the user. Returns an empty text if no day is chosen. */
export const showDate = (day: string): string => day && dayjs(day).format(formats.dayDisplayOnly);

/** Formats a time ("HH:mm") for the user. Returns an empty text if no time is chosen. */
export const showTime = (time: string): string => time && dayjs(`2000-01-01T${time}`).format(formats.time);

/** Changes and returns the given date. One month after January 31 is March 2 or 3, since February is too short. */
export function addMonths(date: Date, months: number): Date {
  date.setMonth(date.getMonth() + months);
  return date;
}

/** Reads a text in a pattern such as "DD/MM/YYYY". Returns undefined for "31/02/2029", and for a text in another form. */
export function readDate(text: string, pattern: string): Dayjs | undefined {
  const date = dayjs(text, pattern, true);
  return date.isValid() ? date : undefined;
}

const packed = { day: 'YYYY||MM||DD', minute: 'YYYY||MM||DD||HH||mm', second: 'YYYY||MM||DD||HH||mm||ss' };

/** Formats a date for the server and the local tables: "2024||01||31||08||30". */
export function packDate(date: ConfigType, precision: keyof typeof packed = 'minute'): string {
  return dayjs(date).format(packed[precision]);
}

const packedText = /^(\d{4})\|\|(\d\d?)\|\|(\d\d?)(?:\|\|(\d\d?)\|\|(\d\d?)(?:\|\|(\d\d?))?)?$/;

/** Reads a packed date of any precision. Returns undefined if the text is not a packed date. */
export function unpackDate(text: string | null | undefined): Dayjs | undefined {
  const found = packedText.exec(text ?? '');
  if (!found) return undefined;
  const [year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0] = found
    .slice(1)
    .map((field) => Number(field ?? 0));
  const date = new Date(year, month - 1, day, hour, minute, second);
  return date.getMonth() === month - 1 && date.getDate() === day ? dayjs(date) : undefined;
}

/** Returns the day of a packed date as "YYYY-MM-DD", or an empty text if the text is not a packed date. */
export const packedDay = (text: string | null | undefined): string =>
  unpackDate(text)?.format('YYYY-MM-DD') ?? '';

/** True if the United States have daylight-saving time on this day. The hour of the change is ignored. */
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
 * Returns a date that shows the time on the server's clock. If the device is in another time zone, this date is not the
 * present moment, but differs from it by the hours between the two zones.
 */
export function convertToServerTimeZone(zoneName: string, now = new Date()): Dayjs {
  const [summer, winter] = serverZones[zoneName] ?? centralTime;
  const shifted = new Date(now.getTime() + (dst(now) ? summer : winter) * 3_600_000);
  return dayjs(shifted.toISOString().slice(0, -1));
}
