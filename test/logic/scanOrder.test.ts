import { expect, test } from 'vitest';
import { nothingYet, type Scan, type Step, take } from '../../src/bl/scans/scanOrder.ts';
import { randomNumbers } from './randomNumbers.ts';

/**
 * N1 is a number, L1 the lot on the same box, T1 a lot in plain text, U1 a number that the catalog lacks, B1 number and lot
 * in one barcode. Refused are the number R1, and X1 with its lot.
 */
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

/** Whoever is asked looks at the box, unless he has gone. */
function scanAll(names: readonly string[], wasLotFirst = false, isThere = true) {
  let [scanned, isLotFirst] = [nothingYet, wasLotFirst];
  const [stored, heard]: [string[], string[]] = [[], []];
  const follow = (step: Step): void => {
    const { next, implant, alone = [], early, repeated, question } = step;
    if (question) {
      const isOne = isThere && question.implant.number.text.slice(1) === question.implant.lot?.text.slice(1);
      heard.push(isOne ? 'yes' : 'no');
      if (isOne) isLotFirst = question.isLotFirst;
      follow(isOne ? question.yes : question.no);
      return;
    }
    scanned = next;
    for (const { text } of alone) heard.push(`-${text}`);
    if (early) heard.push(`?${early.text}`);
    if (repeated) heard.push(`=${repeated.text}`);
    if (implant) stored.push(`${implant.number.text}${implant.lot?.text ?? ''}`);
  };
  for (const name of names) follow(take(scanOf(name), scanned, isLotFirst));
  const left = scanned.first ? scanned : nothingYet;
  return { stored, heard, isLotFirst, doubted: left.made.map(({ number }) => number.text) };
}

const orders: readonly (readonly [scans: string, stored: string, heard: string, doubted?: string])[] = [
  ['N1 L1 N2 L2 N3 T3', 'N1L1 N2L2 N3T3', ''],
  // The lot first: he is asked once.
  ['L1 N1 L2 N2 L3 N3', 'N1L1 N2L2 N3L3', '?L1 yes'],
  ['T1 N1 T2 N2 T3 N3', 'N1T1 N2T2 N3T3', 'yes'],
  // One box in the other order, or one whose number he scans when he is asked for it, changes nothing.
  ['N1 L1 L2 N2 N3 L3', 'N1L1 N2L2 N3L3', '?L2 yes'],
  ['N1 L1 L2 N2 L3 N3 L4 N4', 'N1L1 N2L2 N3L3 N4L4', '?L2 yes ?L3 yes'],
  // A number was missed, or a lot.
  ['N1 L1 L2 N3 L3', 'N1L1 N3L3', '?L2 no -L2 yes'],
  ['N1 T1 T2 N3 T3', 'N1T1 N3T3', 'no -T2 yes'],
  ['N1 L1 N2 N3 L3', 'N1L1 N3L3', '-N2'],
  ['L1 N1 L2 L3 N3', 'N1L1 N3L3', '?L1 yes -L2'],
  ['L1 N1 N2 L3 N3', 'N1L1 N3L3', '?L1 yes ?N2 no -N2 yes'],
  ['L1 N1 T2 T3 N3', 'N1L1 N3T3', '?L1 yes no -T2 yes'],
  // Nor does the catalog have every number.
  ['N1 L1 U2 T2 U3 L3', 'N1L1 U2T2 U3L3', ''],
  ['L1 N1 T2 U2 L3 N3', 'N1L1 U2T2 N3L3', '?L1 yes yes'],
  ['L1 N1 L2 U2 L3 T4 N4', 'N1L1 U2L2 N4T4', '?L1 yes yes no -L3 yes'],
  // The first number was missed, and he scans the whole box again.
  ['L1 N1 L1 N2 L2 N3 L3', 'N1L1 N2L2 N3L3', '?L1 yes no -L1 ?N2 yes'],
  // His order has changed, and the first lot was missed.
  ['N1 L2 N2 L3 N3', 'N1L2 N2L3', '', 'N1 N2'],
  // A number is refused, with its lot.
  ['N1 L1 R2 L2 N3 L3', 'N1L1 N3L3', '-L2'],
  ['L1 N1 L2 R2 L3 N3', 'N1L1 N3L3', '?L1 yes -L2'],
  ['N1 R2 L2 N3 L3', 'N3L3', '-N1 -L2'],
  ['L1 N1 X2 L3 N3', 'N1L1 N3L3', '?L1 yes'],
  // What is typed in its place is no lot.
  ['R1 T1 L1', 'T1L1', ''],
  // The trigger was pressed twice.
  ['N1 N1 L1 L1 L1 N2 L2', 'N1L1 N2L2', '=N1 =L1 =L1'],
  ['L1 N1 L2 N2 N2 L3 N3', 'N1L1 N2L2 N3L3', '?L1 yes =N2'],
  // The next box is an equal one.
  ['L1 N1 N1 L1 N2 L2', 'N1L1 N1L1 N2L2', '?L1 yes ?N1 yes'],
  // One barcode says all, also what another one of the label has said.
  ['B1 B1 N2 B3 N4 B4 L5 B5', 'B1 B1 B3 B4 B5', '-N2 ?L5'],
];

for (const [scans, stored, heard, doubted = ''] of orders) {
  test(scans, () => {
    const result = scanAll(scans.split(' '));
    expect(result.stored.join(' ')).toBe(stored);
    expect(result.heard.join(' ')).toBe(heard);
    expect(result.doubted.join(' ')).toBe(doubted);
  });
}

test('behind a question that nobody answers, no box has the lot of the next one', () => {
  const scans = 'N1 L1 L2 N2 L3 N3 L4 N4 B5'.split(' ');
  expect(scanAll(scans, false, false).stored).toEqual(['N1L1', 'B5']);
});

/** `VISITS=5000 npx vitest run scanOrder` tells how many lots are wrong in 1,000 boxes. */
test('whoever keeps his order has hardly ever the lot of another box, though one scan in a hundred is missed', () => {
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
