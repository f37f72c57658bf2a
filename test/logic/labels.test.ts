import { readFileSync } from 'node:fs';
import { afterEach, expect, test } from 'vitest';
import { activateBundle, hasLabels, label } from '../../src/core/labels.ts';
import { message } from '../../src/core/messages.ts';

afterEach(() => activateBundle(''));

test('uses the English labels before a bundle is loaded, and if the bundle lacks a label', () => {
  expect(hasLabels()).toBe(false);
  expect(label('lbl_cancel')).toBe('Cancel');
  expect(message('msgVersionRequired')).toContain('newest mobile version');
  activateBundle('lbl_OK=Gut');
  expect(['lbl_OK', 'lbl_cancel', 'lbl_nothing'].map(label)).toEqual(['Gut', 'Cancel', '']);
  expect(message('msgVersionRequired')).toContain('newest app version');
});

test('reads escaped characters in a bundle, and ignores lines without a valid label', () => {
  activateBundle(
    '\uFEFF# lbl_off=1\r\n\r\n lbl_a = Case \\#\\u00e9<br/>\\: \\n\r\nlbl_b=1=2\n=x\nlbl_c=\nlbl.d_01=ok',
  );
  expect(label('lbl_a')).toBe('Case #\u00e9\n: \n');
  expect(['lbl_off', '# lbl_off', 'lbl_b', '', 'lbl_c', 'lbl.d_01'].map(label)).toEqual([
    '',
    '',
    '',
    '',
    '',
    'ok',
  ]);
});

test('inserts the values into the messages of the English bundle', () => {
  activateBundle(readFileSync('src/bundle/ApplicationResources_en.properties', 'utf8'));
  expect(message('trelvoMsgId')).toBe('Trelvo Message ID\n');
  expect(message('msgInvalidCatalogLotCodeList', 'AB-1', 'L9')).toBe(
    'Your item Catalog AB-1 LotCode L9 is invalid',
  );
});

const sources = import.meta.glob<string>('../../src/**/*.ts', {
  query: '?raw',
  import: 'default',
  eager: true,
});

// If a key is misspelled, the app shows an empty text.
test('the English bundle has every label that the code uses', () => {
  const asked = /abel\(\s*'([^']+)'|'(msg[A-Z]\w+)'|\b(?:name|title|heading|[a-z]+Text): '((?:lbl|a)_\w+)'/g;
  const keys = Object.values(sources).flatMap((source) =>
    [...source.matchAll(asked)].map((found) => found.slice(1).join('')),
  );
  expect(keys.length).toBeGreaterThan(500);
  expect([...new Set(keys)].filter((key) => !label(key))).toEqual([]);
});
