import { expect, test } from 'vitest';
import { nothingYet, type Scan, type Step, take } from '../../src/bl/scans/scanOrder.ts';
import { randomNumbers } from './randomNumbers.ts';

/** The tests describe a scan as a letter with the number of the box. For example, N1 is the catalog number of box 1. */
const letters = {
  N: 'number',
  L: 'lot',
  T: 'lot in a plain barcode',
  U: 'plain number that is not in the catalog',
  B: 'barcode with number and lot',
  R: 'refused number',
  X: 'refused barcode with number and lot',
};

const kinds: Readonly<Record<string, Scan['kind']>> = {
  N: 'number',
  L: 'lot',
  T: 'text',
  B: 'item',
  R: 'refused',
  X: 'refused',
};

const scanOf = (name: string): Scan => ({
  kind: kinds[name.charAt(0)] ?? 'text',
  text: name,
  name: name.replace('B', 'N'),
  lot: /[BX]/.test(name) ? `L${name.slice(1)}` : undefined,
});

/**
 * Answers a question with "Yes" if both scans are from the same box, unless the user has left (`isPresent` is false).
 *
 * Returns the added units, and what the user was told: "-L1" means that L1 was not added, "?L1" that L1 was scanned
 * earlier than usual, "=L1" that L1 was scanned twice, and "yes" or "no" is the answer to a question. `doubted`
 * contains the numbers whose lots the user must check.
 */
function scanAll(names: readonly string[], wasLotFirst = false, isPresent = true) {
  let [scanned, isLotFirst] = [nothingYet, wasLotFirst];
  const [stored, told]: [string[], string[]] = [[], []];
  const follow = (step: Step): void => {
    const { next, implant, alone = [], early, repeated, question } = step;
    if (question) {
      const isOne =
        isPresent && question.implant.number.text.slice(1) === question.implant.lot?.text.slice(1);
      told.push(isOne ? 'yes' : 'no');
      if (isOne) isLotFirst = question.isLotFirst;
      follow(isOne ? question.yes : question.no);
      return;
    }
    scanned = next;
    for (const { text } of alone) told.push(`-${text}`);
    if (early) told.push(`?${early.text}`);
    if (repeated) told.push(`=${repeated.text}`);
    if (implant) stored.push(`${implant.number.text}${implant.lot?.text ?? ''}`);
  };
  for (const name of names) follow(take(scanOf(name), scanned, isLotFirst));
  const left = scanned.first ? scanned : nothingYet;
  return { stored, told, isLotFirst, doubted: left.made.map(({ number }) => number.text) };
}

type Order = readonly [scans: string, stored: string, told: string, doubted?: string];

const orders: Readonly<Record<string, readonly Order[]>> = {
  'the user scans each number first': [['N1 L1 N2 L2 N3 T3', 'N1L1 N2L2 N3T3', '']],
  // The app asks only once.
  'the user scans each lot first': [
    ['L1 N1 L2 N2 L3 N3', 'N1L1 N2L2 N3L3', '?L1 yes'],
    ['T1 N1 T2 N2 T3 N3', 'N1T1 N2T2 N3T3', 'yes'],
  ],
  // The usual order changes only after the second box in the other order.
  'the user changes the order': [
    ['N1 L1 L2 N2 N3 L3', 'N1L1 N2L2 N3L3', '?L2 yes'],
    ['N1 L1 L2 N2 L3 N3 L4 N4', 'N1L1 N2L2 N3L3 N4L4', '?L2 yes ?L3 yes'],
  ],
  'the scanner misses a number or a lot': [
    ['N1 L1 L2 N3 L3', 'N1L1 N3L3', '?L2 no -L2 yes'],
    ['N1 T1 T2 N3 T3', 'N1T1 N3T3', 'no -T2 yes'],
    ['N1 L1 N2 N3 L3', 'N1L1 N3L3', '-N2'],
    ['L1 N1 L2 L3 N3', 'N1L1 N3L3', '?L1 yes -L2'],
    ['L1 N1 N2 L3 N3', 'N1L1 N3L3', '?L1 yes ?N2 no -N2 yes'],
    ['L1 N1 T2 T3 N3', 'N1L1 N3T3', '?L1 yes no -T2 yes'],
  ],
  'some numbers are not in the catalog': [
    ['N1 L1 U2 T2 U3 L3', 'N1L1 U2T2 U3L3', ''],
    ['L1 N1 T2 U2 L3 N3', 'N1L1 U2T2 N3L3', '?L1 yes yes'],
    ['L1 N1 L2 U2 L3 T4 N4', 'N1L1 U2L2 N4T4', '?L1 yes yes no -L3 yes'],
  ],
  'the user scans a box again because the scanner has missed its number': [
    ['L1 N1 L1 N2 L2 N3 L3', 'N1L1 N2L2 N3L3', '?L1 yes no -L1 ?N2 yes'],
  ],
  // The user is told to check the lots.
  'the user now scans the lots first, and the scanner misses the first lot': [
    ['N1 L2 N2 L3 N3', 'N1L2 N2L3', '', 'N1 N2'],
  ],
  // The lot of a refused number is refused too.
  'a number is refused': [
    ['N1 L1 R2 L2 N3 L3', 'N1L1 N3L3', '-L2'],
    ['L1 N1 L2 R2 L3 N3', 'N1L1 N3L3', '?L1 yes -L2'],
    ['N1 R2 L2 N3 L3', 'N3L3', '-N1 -L2'],
    ['L1 N1 X2 L3 N3', 'N1L1 N3L3', '?L1 yes'],
  ],
  // A text after a refused number is the corrected number, not a lot.
  'the user corrects a refused number': [['R1 T1 L1', 'T1L1', '']],
  'the user scans the same barcode twice by accident': [
    ['N1 N1 L1 L1 L1 N2 L2', 'N1L1 N2L2', '=N1 =L1 =L1'],
    ['L1 N1 L2 N2 N2 L3 N3', 'N1L1 N2L2 N3L3', '?L1 yes =N2'],
  ],
  'the second box is equal to the first one': [['L1 N1 N1 L1 N2 L2', 'N1L1 N1L1 N2L2', '?L1 yes ?N1 yes']],
  // Such a barcode also replaces a number or a lot that was scanned just before.
  'a barcode contains the number and the lot': [['B1 B1 N2 B3 N4 B4 L5 B5', 'B1 B1 B3 B4 B5', '-N2 ?L5']],
};

for (const [situation, rows] of Object.entries(orders)) {
  for (const [scans, stored, told, doubted = ''] of rows) {
    const used = Object.entries(letters).filter(([letter]) => scans.includes(letter));
    const legend = used.map(([letter, meaning]) => `${letter}: ${meaning}`).join(', ');
    test(`if ${situation}, adds ${stored} for the scans ${scans} (${legend})`, () => {
      const result = scanAll(scans.split(' '));
      expect(result.stored.join(' ')).toBe(stored);
      expect(result.told.join(' ')).toBe(told);
      expect(result.doubted.join(' ')).toBe(doubted);
    });
  }
}

test('adds no number with the lot of the next box if nobody answers a question', () => {
  const scans = 'N1 L1 L2 N2 L3 N3 L4 N4 B5'.split(' ');
  expect(scanAll(scans, false, false).stored).toEqual(['N1L1', 'B5']);
});

/** `VISITS=5000 npx vitest run scanOrder` prints how many of 1,000 boxes get a wrong lot. */
test('adds hardly any wrong lots if the user keeps one order, even if one scan in a hundred is missed', () => {
  const random = randomNumbers(7);
  const visits = Number(process.env.VISITS ?? 500);
  const play = (isLotFirst: (box: number) => boolean, lotKind: string) => {
    let [wrong, unnamed] = [0, 0];
    for (let visit = 0, order = false; visit < visits; visit++) {
      const scans = Array.from({ length: 20 }, (_, box) => {
        const scansOfBox = [`N${box}`, `${lotKind}${box}`];
        return isLotFirst(visit) ? scansOfBox.reverse() : scansOfBox;
      });
      const result = scanAll(
        scans.flat().filter(() => random() > 0.01),
        order,
      );
      order = result.isLotFirst;
      const others = result.stored.filter((one) => !/^N(\d+)[LT]\1$/.test(one));
      wrong += others.length;
      unnamed += others.filter((one) => !result.doubted.includes(one.replace(/[LT].*/, ''))).length;
    }
    return { wrong: (wrong * 50) / visits, unnamed: (unnamed * 50) / visits };
  };
  const found = ['L', 'T'].flatMap((lotKind) => [
    { lotKind, habit: 'number first', ...play(() => false, lotKind) },
    { lotKind, habit: 'lot first', ...play(() => true, lotKind) },
    { lotKind, habit: 'another each time', ...play((visit) => visit % 2 === 0, lotKind) },
    { lotKind, habit: 'one box in ten', ...play(() => random() < 0.1, lotKind) },
  ]);
  if (process.env.VISITS) console.table(found);
  for (const { habit, wrong } of found) if (/first/.test(habit)) expect(wrong).toBeLessThan(0.5);
});
