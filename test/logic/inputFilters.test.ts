import { expect, test } from 'vitest';
import { filterScanField, limitText, replaceBrokenJSON } from '../../src/core/inputFilters.ts';

test.each([
  ['Notes & "bold" {x}', 'Notes  bold x'],
  ['a&#10;b&#10;c', 'a<br/>b<br>c'],
  ['PO|1 <5% (a) #2;\nn\u00e4chste', 'PO|1 <5% (a) #2;\nn\u00e4chste'],
  ['1\uFE0F\u20E3 2 # ok \u{1F600}\u{1F1E9}\u{1F1EA}\u2714', ' 2 # ok '],
  ["~`'\u2018\u201D[]^/\\=+?", ''],
])('replaceBrokenJSON(%j) is %j', (text, expected) => {
  expect(replaceBrokenJSON(text)).toBe(expected);
  expect(replaceBrokenJSON(expected)).toBe(expected);
});

test('filterScanField keeps punctuation and field separators, and replaces only the first "&"', () => {
  expect(filterScanField('10L2\u001D21S3|\u001C')).toBe('10L2\u001D21S3|');
  expect(filterScanField('\u00c4b<c>\\`~\t+$%/[1]&2&3')).toBe('bc+$%/[1],2&3');
});

test('limitText removes punctuation, then cuts the text, and leaves no half of an emoji', () => {
  expect(limitText('$1.50 Hip | knee', 8)).toBe('150 Hip ');
  expect(limitText('abc\u{1F600}d', 4)).toBe('abc');
});
