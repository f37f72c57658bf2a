import { describe, expect, test } from 'vitest';
import {
  character_limiter_ellipsis,
  cleanCSV,
  currency_to_float,
  decimalTohexdecimal,
  format,
  guid,
  isNullOrEmpty,
  isUrlValid,
  multiPOsFormat,
  number_to_currency,
  readRFID,
  replaceAll,
  wrapLongTextRow,
} from '../../src/core/text.ts';

test('format inserts each value as it is, everywhere, and keeps placeholders without a value', () => {
  expect(format('{0}-{1}-{0}-{2}', '{1}$&', null)).toBe('{1}$&-null-{1}$&-{2}');
});

test('replaceAll reads its pattern as a regular expression', () => {
  expect(replaceAll('a(b)(c', '[(]', '$&')).toBe('a$&b)$&c');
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
])('character_limiter_ellipsis(%j, %i)', (text, limit, expected) => {
  expect(character_limiter_ellipsis(text, limit)).toBe(expected);
});

test.each([
  [1200000.5, '1,200,000.50'],
  ['0.125', '0.13'],
  [1.005, '1.01'],
  [-5, '-5.00'],
  [-0.001, '-0.00'],
  ['1,200', '0.00'],
  [undefined, '0.00'],
])('number_to_currency(%j) is %s', (value, expected) => {
  expect(number_to_currency(value)).toBe(expected);
});

test.each([
  ['$ 1,234.50', 1234.5],
  ['-7', 7],
  ['abc', 0],
  [' ', undefined],
  [0, undefined],
])('currency_to_float(%j) is %s', (text, expected) => {
  expect(currency_to_float(text)).toBe(expected);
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
  // Numbers to a computer, but tags in hexadecimal to whoever reads them.
  ['3e5', '997'],
  ['0x1F', '0x1F'],
  ['0xyz', undefined],
  ['-5', undefined],
  ['1.5', undefined],
  ['', undefined],
])('readRFID(%j) is %j', (text, expected) => {
  expect(readRFID(text)).toBe(expected);
});

describe('isUrlValid', () => {
  test.each([
    'https://login.example.com/saml?x=1&y=a/b#top',
    'http://10.0.0.255:8080/',
    'SFTP://user:pa%20ss@files.example.org.',
    'https://b\u00fccher.de/a//b',
    'https://a--b.c.example.co',
  ])('accepts %s', (url) => expect(isUrlValid(url)).toBe(true));

  test.each([
    'https://localhost/a',
    'javascript://example.com',
    'http://10.0.0.256',
    'http://10.01.0.1',
    'https://example.com/a b',
    'https://example.com//a',
    ' https://example.com',
    'https://-a.example.com',
    'https://example.c0',
  ])('refuses %s', (url) => expect(isUrlValid(url)).toBe(false));
});

test('isUrlValid answers at once for a long text that is no URL', { timeout: 1000 }, () => {
  expect(isUrlValid(`https://${'a.'.repeat(2000)}!`)).toBe(false);
});

test('lists in text form', () => {
  expect(cleanCSV('10,2,,10, 2')).toEqual(['10', '2', ' 2']);
  expect(multiPOsFormat('"A1","B2"')).toBe('A1~B2');
});

test('guid has the form of a UUID', () => {
  expect(guid()).toMatch(/^[\da-f]{8}-[\da-f]{4}-[\da-f]{4}-[\da-f]{4}-[\da-f]{12}$/);
});

test('wrapLongTextRow counts letters only and gives a word that is too long a line of its own', () => {
  expect(wrapLongTextRow(28, Array(8).fill('word').join(' '))).toEqual([
    'word word word word word word word',
    'word',
  ]);
  expect(wrapLongTextRow(5, 'a  toolongword b')).toEqual(['a ', 'toolongword', 'b']);
});
