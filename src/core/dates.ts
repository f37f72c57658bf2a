/**
 * Dates as the user reads them, as the server writes them, and the time on the server's clock. Screens format and
 * parse with dayjs and the patterns given here.
 */
import dayjs, { type ConfigType, type Dayjs } from 'dayjs';
import customParseFormat from 'dayjs/plugin/customParseFormat.js';

// Without it dayjs ignores the pattern when it reads a text.
dayjs.extend(customParseFormat);

interface DateTimeFormats {
  readonly day: string;
  readonly time: string;
  /** With the month as a short name. */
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

/** By the branch setting `isoDateTimeFormat`. */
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

/** A chosen day, "YYYY-MM-DD", as the user reads it; empty while none is chosen. */
export const showDate = (day: string): string => day && dayjs(day).format(formats.dayDisplayOnly);

/** The same for a time, "HH:mm". */
export const showTime = (time: string): string => time && dayjs(`2000-01-01T${time}`).format(formats.time);

/** Changes the date and gives it. A day that the other month lacks runs over into the next one. */
export function addMonths(date: Date, months: number): Date {
  date.setMonth(date.getMonth() + months);
  return date;
}

const packed = { day: 'YYYY||MM||DD', minute: 'YYYY||MM||DD||HH||mm', second: 'YYYY||MM||DD||HH||mm||ss' };

/** The form in which dates go to the server and into the local tables. */
export function packDate(date: ConfigType, precision: keyof typeof packed = 'minute'): string {
  return dayjs(date).format(packed[precision]);
}

const packedText = /^(\d{4})\|\|(\d\d?)\|\|(\d\d?)(?:\|\|(\d\d?)\|\|(\d\d?)(?:\|\|(\d\d?))?)?$/;

/** Reads a packed date of any precision; nothing when the text is none. */
export function unpackDate(text: string | null | undefined): Dayjs | undefined {
  const found = packedText.exec(text ?? '');
  if (!found) return undefined;
  const [year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0] = found
    .slice(1)
    .map((field) => Number(field ?? 0));
  const date = new Date(year, month - 1, day, hour, minute, second);
  return date.getMonth() === month - 1 && date.getDate() === day ? dayjs(date) : undefined;
}

/** The day of a packed date, "YYYY-MM-DD"; empty when the text is none. */
export const packedDay = (text: string | null | undefined): string =>
  unpackDate(text)?.format('YYYY-MM-DD') ?? '';

/** Whether the United States have daylight-saving time on this day, counted in whole days. */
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
 * A date that shows the server's clock. It is another moment than now wherever the device keeps other hours, so
 * it serves only to be written, or compared with its like.
 */
export function convertToServerTimeZone(zoneName: string, now = new Date()): Dayjs {
  const [summer, winter] = serverZones[zoneName] ?? centralTime;
  const shifted = new Date(now.getTime() + (dst(now) ? summer : winter) * 3_600_000);
  return dayjs(shifted.toISOString().slice(0, -1));
}
