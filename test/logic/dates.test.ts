/*
 * Checks the formats, the packed text form, daylight-saving time, server time and month arithmetic
 * of dates. The selected formats are shared module state, so setting 1 is selected again after
 * each test. Months in `new Date(2024, 4, 1)` count from 0, so this is 1 May, while packed dates
 * count them from 1.
 */
import dayjs from 'dayjs';
import { afterEach, expect, test } from 'vitest';
import {
  addMonths,
  convertToServerTimeZone,
  dst,
  i18nDateFormat,
  i18nDateFormatDisplayOnly,
  i18nTimeFormat,
  packDate,
  selectDateTimeFormats,
  unpackDate,
} from '../../src/core/dates.ts';

afterEach(() => selectDateTimeFormats(1));

// The type of the setting matters: the number 4 and the text `4` select different formats.
test.each([
  [2, ['YYYY-MM-DD', 'hh:mm A', 'YYYY-MMM-DD']],
  [4, ['MM-DD-YYYY', 'hh:mm A', 'MMM-DD-YYYY']],
  [5, ['DD-MM-YYYY', 'HH:mm', 'DD-MMM-YYYY']],
  ['4', ['YYYY-MM-DD', 'HH:mm', 'YYYY-MMM-DD']],
])('the branch setting %j selects the formats of dates and times', (setting, expected) => {
  selectDateTimeFormats(setting);
  const formats = [i18nDateFormat, i18nTimeFormat, i18nDateFormatDisplayOnly];
  expect(formats.map((read) => read())).toEqual(expected);
});

test('packs a date with minutes, with seconds or without a time, and unpacks the same date', () => {
  const surgery = new Date(2024, 4, 1, 7, 5, 9);
  expect(packDate(surgery)).toBe('2024||05||01||07||05');
  expect(unpackDate(packDate(surgery, 'second'))?.toDate()).toEqual(surgery);
  expect(unpackDate(packDate(surgery, 'day'))?.toDate()).toEqual(new Date(2024, 4, 1));
});

// 31 February is rejected, not moved on to March. The other texts lack a day, use another
// separator or hold no date.
test.each(['', null, 'null', '2024||02||31', '2024||05', '2024-05-01'])(
  'does not accept %j as a packed date',
  (text) => {
    expect(unpackDate(text)).toBeUndefined();
  },
);

// Daylight-saving time runs from the second Sunday in March, which is included, to the first
// Sunday in November, which is not.
test.each([
  ['2024-03-09', false],
  ['2024-03-10', true],
  ['2026-03-08', true],
  ['2024-07-01', true],
  ['2024-11-02', true],
  ['2024-11-03', false],
  ['2024-11-04', false],
  ['2024-12-31', false],
])('the United States have daylight-saving time on %s: %s', (day, expected) => {
  expect(dst(dayjs(day).toDate())).toBe(expected);
});

test.each([
  ['EST', '2024-07-01 08:00'],
  ['HST', '2024-07-01 03:00'],
  ['CST', '2024-07-01 07:00'],
])('calculates the time on the clock of a server in the time zone %s', (zone, expected) => {
  const noon = new Date('2024-07-01T12:00:00Z');
  expect(convertToServerTimeZone(zone, noon).format('YYYY-MM-DD HH:mm')).toBe(expected);
});

// A day that the target month lacks runs over into the next month: 31 February 2028 becomes 2
// March, because that February has 29 days.
test.each([
  [new Date(2026, 4, 31), -1, new Date(2026, 4, 1)],
  [new Date(2028, 2, 31), -1, new Date(2028, 2, 2)],
  [new Date(2026, 0, 31), 1, new Date(2026, 2, 3)],
  [new Date(2026, 0, 15), -6, new Date(2025, 6, 15)],
])('%s plus %i months is %s', (date, months, expected) => {
  expect(addMonths(date, months)).toEqual(expected);
});
