import { expect, test } from 'vitest';
import { createHint } from '../../src/ui/camera/hint.ts';

/** A letter stands for the reason that holds then, ten times a second. Gives what is shown, without repetitions. */
function show(film: string): string {
  const hint = createHint();
  const shown = [...film].map((reason, index) => hint.see(reason.trim() ? [reason] : [], index * 100) || '-');
  return shown.join('').replace(/(.)\1+/g, '$1');
}

test.each([
  ['a moment', 'AAAA                ', '-'],
  ['a shaking hand', 'AAA  AA   AAA AAAA  A  AAA              ', '-A-'],
  ['another reason', `${'A'.repeat(20)}${'B'.repeat(30)}`, '-A-B'],
])('the line before the camera does not flicker: %s', (_, film, shown) => expect(show(film)).toBe(shown));
