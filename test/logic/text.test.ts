import { expect, test } from 'vitest';
import {
  character_limiter_ellipsis,
  cleanCSV,
  decimalTohexdecimal,
  format,
  isNullOrEmpty,
  multiPOsFormat,
  number_to_currency,
  readRFID,
} from '../../src/core/text.ts';

test('format inserts each value unchanged at all its placeholders, and keeps placeholders without a value', () => {
  expect(format('{0}-{1}-{0}-{2}', '{1}$&', null)).toBe('{1}$&-null-{1}$&-{2}');
});

test.each([
  [undefined, true],
  [0, true],
  [false, true],
  ['   ', true],
  ['0', false],
  [[], false],
])('isNullOrEmpty(%j) is %s', (value, expected) => {
  expect(isNullOrEmpty(value)).toBe(expected);
});

test.each([
  [null, 20, ' '],
  ['Saint  Mary&nbsp;Hospital', 19, 'Saint Mary Hospital'],
  ['Saint Mary Hospital East', 20, 'Saint Mary Hospital\u2026'],
  ['Krankenhausverwaltung', 5, 'Krank\u2026'],
])('character_limiter_ellipsis(%j, %i) is %j', (text, limit, expected) => {
  expect(character_limiter_ellipsis(text, limit)).toBe(expected);
});

test.each([
  [1200000.5, '1,200,000.50'],
  ['0.125', '0.13'],
  [1.005, '1.01'],
  [-5, '-5.00'],
  ['1,200', '0.00'],
  [undefined, '0.00'],
])('number_to_currency(%j) is %s', (value, expected) => {
  expect(number_to_currency(value)).toBe(expected);
});

test('decimalTohexdecimal keeps every digit of a long RFID', () => {
  expect(decimalTohexdecimal('255')).toBe('ff');
  expect(decimalTohexdecimal('1208925819614629174706175')).toBe('ffffffffffffffffffff');
  expect(decimalTohexdecimal('')).toBe('');
  expect(decimalTohexdecimal(null)).toBeNull();
});

test.each([
  ['0012', '0012'],
  ['fFfFfFfFfFfFfFfFfFfF', '1208925819614629174706175'],
  // Hexadecimal tags, which JavaScript would read as numbers: "3e5" as 300000.
  ['3e5', '997'],
  ['0x1F', '0x1F'],
  ['0xyz', undefined],
  ['-5', undefined],
  ['1.5', undefined],
  ['', undefined],
])('readRFID(%j) is %j', (text, expected) => {
  expect(readRFID(text)).toBe(expected);
});

test('cleanCSV removes empty and repeated entries, and multiPOsFormat separates POs with "~"', () => {
  expect(cleanCSV('10,2,,10, 2')).toEqual(['10', '2', ' 2']);
  expect(multiPOsFormat('"A1","B2"')).toBe('A1~B2');
});
