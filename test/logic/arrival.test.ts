import dayjs from 'dayjs';
import { expect, test } from 'vitest';
import { impossibleArrivals, moveSurgery, shippingToStore } from '../../src/bl/case/arrival.ts';
import type { OpenCase } from '../../src/bl/case/openCase.ts';
import { packDate } from '../../src/core/dates.ts';
import { sampleCase } from './openCaseSample.ts';

const day = (days: number) => dayjs().add(days, 'day').format('YYYY-MM-DD');
const now = expect.stringContaining(dayjs().format('YYYY||MM||DD'));

test.each([
  ['in time', 4, day(10), undefined, undefined],
  ['too late', 4, day(2), undefined, { arriveByDate: now }],
  ['without a date', 4, '', { attention: 'Ann' }, { attention: 'Ann', arriveByDate: now }],
  ['with a date of its own', 4, day(2), { arriveByDate: 'own' }, { arriveByDate: 'own' }],
  ['reconciled', 7, day(2), { arriveByDate: 'own' }, { arriveByDate: '' }],
])('the shipment of a case %s', (_, status, surgeryDate, shippingInstructions, expected) => {
  const openCase = {
    record: { surgeryDate, shippingInstructions },
    settings: { arriveByDaysPriorToSurgeryDate: 3 },
  };
  expect(shippingToStore(openCase as unknown as OpenCase, status)).toEqual(expected);
});

const atOnce = packDate(dayjs().startOf('day').subtract(1, 'hour'));
const stem = { id: 12, name: 'Stem', categoryId: 9, categoryName: 'Hip', quantity: 1 };
/** Of a phone three hours further east. */
const fromEast = packDate(dayjs().add(3, 'hour').minute(30));
const chosen = (days: number) => packDate(day(days));

test.each([
  ['set by the app, a later surgery', atOnce, 25, undefined, []],
  ['set by the app in another time zone, a later surgery', fromEast, 25, undefined, []],
  ['set by the app, another late one', atOnce, 0, now, []],
  ['chosen, and still possible', chosen(5), 25, chosen(5), []],
  ['chosen, and too late now', chosen(5), 4, chosen(5), ['shippingInstructions', 'loanerBankRequest']],
  ['chosen, and over', chosen(-2), 25, chosen(-2), ['shippingInstructions', 'loanerBankRequest']],
  ['chosen and over, the surgery not moved', chosen(-2), 10, chosen(-2), ['loanerBankRequest']],
])('the arrival of kits when the surgery moves: %s', (_, arriveByDate, to, stored, asked) => {
  const openCase = sampleCase({
    surgeryDate: day(10),
    productSystems: [stem],
    shippingInstructions: { arriveByDate },
    loanerBankRequest: { productSystemIds: '12', arriveByDate },
  });
  moveSurgery(openCase, { surgeryDate: day(to) });
  expect(shippingToStore(openCase, 1)?.arriveByDate || undefined).toEqual(stored);
  expect([...impossibleArrivals(openCase)].sort()).toEqual([...asked].sort());
});

test('what the loaner bank has is not asked for again', () => {
  const request = { id: 3, productSystemIds: '12', arriveByDate: chosen(5) };
  expect(impossibleArrivals(sampleCase({ surgeryDate: day(1), loanerBankRequest: request }))).toEqual([]);
});
