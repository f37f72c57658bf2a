// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest';
import { noteKey, separateScan } from '../../src/ui/typingSpeed.ts';

const field = document.body.appendChild(document.createElement('input'));
let time = 10_000;

beforeEach(() => {
  field.value = '';
  field.focus();
});

function press(key: string, gap: number, repeat = false): void {
  time += gap;
  noteKey({ key, timeStamp: time, repeat } as KeyboardEvent, key.length === 1);
  if (key.length > 1) return;
  const [start, end] = [field.selectionStart ?? 0, field.selectionEnd ?? 0];
  field.value = field.value.slice(0, start) + key + field.value.slice(end);
  field.setSelectionRange(start + 1, start + 1);
}

function typeText(text: string, gap: number): void {
  for (const key of text) press(key, gap);
}

const steps: Record<string, (value: string) => void> = {
  /** The user types a text. */
  type: (text) => typeText(text, 120),
  scan: (text) => typeText(text, 8),
  /** The user holds a key down. */
  hold(key) {
    for (let count = 0; count < 6; count++) press(key, 30, count > 0);
  },
  wait(milliseconds) {
    time += Number(milliseconds);
  },
  select(range) {
    const [start = 0, end = start] = range.split('-').map(Number);
    field.setSelectionRange(start, end);
  },
  /** The scanner types Enter. */
  end: () => press('Enter', 8),
  /** The user presses Enter. */
  enter: () => press('Enter', 120),
};

test.each<[string, text: string, typed: string, scan: string]>([
  ['a text that the user has typed before the scan', 'type 24A7, wait 600, scan 0102, end', '24A7', '0102'],
  ['a short scan', 'type 24A7, wait 600, scan L7, end', '24A7', 'L7'],
  ['a text that was typed with pauses', 'type 2, wait 900, type 4A, wait 600, scan LOT7, end', '24A', 'LOT7'],
  ['a single typed character', 'type 2, wait 2500, scan LOT7, end', '2', 'LOT7'],
  ['a scan that broke off', 'scan LOT1, wait 2500, scan LOT123, end', 'LOT1', 'LOT123'],
  ['a second scan into the same field', 'scan 0102, end, wait 600, scan LOT7, end', '0102', 'LOT7'],
  ['a slow wireless scanner', 'scan L, wait 70, scan O, wait 70, scan T7, end', '', 'LOT7'],
  ['a scan in the middle of a typed text', 'type 24A7, select 2, wait 600, scan LOT7, end', '24A7', 'LOT7'],
  ['a scan that replaces the selected text', 'type 01, select 0-2, wait 600, scan 0102, end', '', '0102'],
  ['a text without a scan', 'type 24, wait 900, type A7, enter', '', '24A7'],
  ['a key that the user holds down', 'type L7, wait 900, hold 0, enter', '', 'L7000000'],
  ['a pause of a wireless scanner', 'scan LOT, wait 900, scan 12345, end', '', 'LOT12345'],
  [
    'a pause within a scan after a typed text',
    'type 24A7, wait 600, scan LOT, wait 900, scan 12, end',
    '24A7',
    'LOT12',
  ],
  [
    'a slow end of a wireless scanner',
    'type 24A7, wait 600, scan 010203, wait 70, scan 0, wait 70, end',
    '24A7',
    '0102030',
  ],
])('separates typed texts from scans: %s', (_, text, typed, scan) => {
  for (const step of text.split(', ')) {
    const [name = '', value = ''] = step.split(' ');
    steps[name]?.(value);
  }
  expect(separateScan(field.value)).toEqual({ typed, scan });
});
