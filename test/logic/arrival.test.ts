import dayjs from 'dayjs';
import { expect, test } from 'vitest';
import { impossibleArrivals, moveSurgery, shippingToStore } from '../../src/bl/case/arrival.ts';
import type { OpenCase } from '../../src/bl/case/openCase.ts';
import { packDate } from '../../src/core/dates.ts';
import { sampleCase } from './openCaseSample.ts';

const day = (days: number) => dayjs().add(days, 'day').format('YYYY-MM-DD');
const now = expect.stringContaining(dayjs().format('YYYY||MM||DD'));

test.each([
  ['no arrival date if the surgery is far enough ahead', 4, day(10), undefined, undefined],
  ['the current time if the surgery is too close', 4, day(2), undefined, { arriveByDate: now }],
  [
    'the current time if the case has no surgery date',
    4,
    '',
    { attention: 'Ann' },
    { attention: 'Ann', arriveByDate: now },
  ],
  ['the arrival date that the user has chosen', 4, day(2), { arriveByDate: 'own' }, { arriveByDate: 'own' }],
  ['no arrival date if the case is reconciled', 7, day(2), { arriveByDate: 'own' }, { arriveByDate: '' }],
])('stores %s', (_, status, surgeryDate, shippingInstructions, expected) => {
  const openCase = {
    record: { surgeryDate, shippingInstructions },
    settings: { arriveByDaysPriorToSurgeryDate: 3 },
  };
  expect(shippingToStore(openCase as unknown as OpenCase, status)).toEqual(expected);
});

/** "As soon as possible". A save stores this as the time of the save, here 23:00 of yesterday. */
const atOnce = packDate(dayjs().startOf('day').subtract(1, 'hour'));
const stem = { id: 12, name: 'Stem', categoryId: 9, categoryName: 'Hip', quantity: 1 };
/** "As soon as possible", stored just now by a phone three time zones ahead. */
const atOnceInEast = packDate(dayjs().add(3, 'hour').minute(30));
/** Returns an arrival date that the user has chosen, `days` from today. */
const chosen = (days: number) => packDate(day(days));

test.each([
  ['clears "as soon as possible" if the surgery moves to a later day', atOnce, 25, undefined, []],
  ['clears "as soon as possible" also if it was set in another time zone', atOnceInEast, 25, undefined, []],
  ['sets "as soon as possible" again if the new surgery day is also too close', atOnce, 0, now, []],
  ['accepts a chosen arrival day that is still before the surgery', chosen(5), 25, chosen(5), []],
  [
    'reports a chosen arrival day that is after the new surgery day',
    chosen(5),
    4,
    chosen(5),
    ['shippingInstructions', 'loanerBankRequest'],
  ],
  [
    'reports a chosen arrival day that is over when the surgery moves',
    chosen(-2),
    25,
    chosen(-2),
    ['shippingInstructions', 'loanerBankRequest'],
  ],
  [
    'reports an arrival day that is over only for the loaner bank if the surgery does not move',
    chosen(-2),
    10,
    chosen(-2),
    ['loanerBankRequest'],
  ],
])('%s', (_, arriveByDate, to, stored, reported) => {
  const openCase = sampleCase({
    surgeryDate: day(10),
    productSystems: [stem],
    shippingInstructions: { arriveByDate },
    loanerBankRequest: { productSystemIds: '12', arriveByDate },
  });
  moveSurgery(openCase, { surgeryDate: day(to) });
  expect(shippingToStore(openCase, 1)?.arriveByDate || undefined).toEqual(stored);
  expect([...impossibleArrivals(openCase)].sort()).toEqual([...reported].sort());
});

test('does not report the arrival day of a request that the loaner bank already has', () => {
  const request = { id: 3, productSystemIds: '12', arriveByDate: chosen(5) };
  expect(impossibleArrivals(sampleCase({ surgeryDate: day(1), loanerBankRequest: request }))).toEqual([]);
});
