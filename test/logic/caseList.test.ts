import { expect, test, vi } from 'vitest';
import { allOrDays, countDays, earlierDays, laterDays } from '../../src/bl/case/caseDays.ts';
import { hasPO } from '../../src/bl/case/purchaseOrders.ts';
import { packDate } from '../../src/core/dates.ts';
import { caseDetailFull } from '../../src/database/case/caseDetailFull.ts';
import { caseHeaders } from '../../src/database/case/caseHeaders.ts';
import type { SortKey } from '../../src/database/case/caseViewSort.ts';
import { hospitals } from '../../src/database/lists/hospitals.ts';
import { procedures } from '../../src/database/lists/procedures.ts';
import { defaultPreferences, setUp } from '../../src/database/session/setUp.ts';
import { caseWindow } from '../../src/synchronization/case/caseWindow.ts';
import { addCase, addUnit, emptyTables, removeFullRow } from './caseSample.ts';

const me = 7;
const at = (time: string) => ({ procDateTime: packDate(`2030-03-${time}`) });

async function addCases(): Promise<void> {
  await addCase(me, 5001, { ...at('05 08:00'), salesRepID: me, hospitalID: 2, patient: 'Zoe' });
  await addCase(me, 5002, { ...at('05 07:00'), salesRepID: 8, hospitalID: 1, patient: 'smith' });
  await addCase(me, 5003, { ...at('09 23:59'), salesRepID: 8, coverageRepId: me, procTypeID: 3 });
  // The list must not contain the following cases.
  await addCase(me, 5004, at('05 08:00'));
  await caseDetailFull.updateIsConfirmed(me, 5004, 0);
  await addCase(8, 5005, { ...at('05 08:00'), salesRepID: me, coverageRepId: me });
  await addCase(me, 5006, at('05 08:00'));
  await removeFullRow(me, 5006);
  const hospital = {
    warehouseId: 1,
    billToNumber: '',
    replAddresses: '',
    shipAddresses: '',
    currencyCode: '',
  };
  const branches = [1, 2].map((branchId) => ({ ...hospital, branchId, branchName: '' }));
  await hospitals.saveMultiple(
    me,
    branches.flatMap((branch) => [
      { ...branch, id: 1, name: 'Harbour' },
      { ...branch, id: 2, name: 'Elm   Sons' },
    ]),
  );
  const procedure = { id: 3, branchId: 1, salesRepId: 0, isMobileAvailabilityCheckAllowed: '1' };
  await procedures.saveMultiple(me, [
    { ...procedure, active: 0, name: 'Old knee', productSystemCategoryIDs: 1 },
    { ...procedure, active: 1, name: 'Total knee', productSystemCategoryIDs: 2 },
  ]);
}

test('lists the cases that match the view, the search text and the days, in the chosen order', async () => {
  await emptyTables();
  await addCases();
  const ids = async (viewBy: string, filter = '', sortBy: SortKey = 'C_procDateTime', days: string[] = []) =>
    (await caseHeaders.selectFilter(me, sortBy, viewBy, filter, ...days)).map(({ id }) => id);
  expect(await ids('all')).toEqual([5002, 5001, 5003]);
  expect(await ids('8')).toEqual([5002, 5003]);
  expect(await ids('scheduled', 'no such case')).toEqual([5003]);
  expect(await ids('all', 'SMI')).toEqual([5002]);
  expect(await ids('all', '001')).toEqual([5001]);
  expect(await ids('all', 'harb')).toEqual([5002]);
  expect([await ids('all', 'Elm & Sons'), await ids('all', 'elm sons')]).toEqual([[5001], [5001]]);
  expect(await ids('all', 'old knee')).toEqual([5003]);
  expect(await ids('all', `' OR 1 = 1 --`)).toEqual([]);
  // Empty values come first, and capital letters come before small letters.
  expect(await ids('all', '', 'H_name')).toEqual([5003, 5001, 5002]);
  expect(await ids('all', '', 'C_patient')).toEqual([5003, 5001, 5002]);
  expect(await ids('all', '', 'C_procDateTime', ['2030-03-06', '2030-03-09T23:59'])).toEqual([5003]);
  const [first] = await caseHeaders.selectFilter(me, 'C_procDateTime', '8', 'knee');
  expect(first?.procedure).toBe('Total knee');
});

test('finds out on the device whether unsent cases have usage, and trusts the server for other cases', async () => {
  await emptyTables();
  const cases = [
    [5001, '*', 0, 1],
    [5002, '*', 1, 0],
    [5003, '*', 3, 1],
    [5004, '', 1, 0],
  ] as const;
  for (const [id, noSave, usageStatus, units] of cases) {
    await addCase(me, id, { noSave, usageStatus });
    if (units) await addUnit({ caseId: id });
  }
  const listed = await caseHeaders.selectFilter(me, 'C_procDateTime', 'all', '');
  expect(listed.map(({ id, usageStatus }) => [id, usageStatus])).toEqual([
    [5001, 1],
    [5002, 0],
    [5003, 3],
    [5004, 1],
  ]);
});

test.each([
  [null, false],
  ['null', false],
  ['A 17', true],
  ['9||null,83||null', false],
  ['"9||null","83||"', false],
  ['"9||null","83||A1"', true],
])('decides whether the PO %j has been received: %s', (po, expected) => {
  expect(hasPO(po)).toBe(expected);
});

test('moves to earlier and later days without a gap or an overlap, also when the clocks change', () => {
  vi.useFakeTimers({ now: new Date('2030-03-30T12:00'), toFake: ['Date'] });
  setUp.set({ ...defaultPreferences, caseRangeStart: 7, caseRangeEnd: 1 });
  const text = ({ start, end }: ReturnType<typeof caseWindow>) =>
    [start, end].map((day) => day.format('MM-DD HH:mm')).join(' ');
  const before = earlierDays(undefined);
  const after = laterDays(undefined);
  expect(text(before)).toBe('03-20 00:00 03-22 23:59');
  expect(text(earlierDays(before))).toBe('03-17 00:00 03-19 23:59');
  expect(text(after)).toBe('04-01 00:00 04-03 23:59');
  expect(text(laterDays(after))).toBe('04-04 00:00 04-06 23:59');
  expect(countDays(caseWindow('2030-03-28', '2030-04-05'))).toBe(9);
  expect(allOrDays(caseWindow('2030-03-23', '2030-03-31'))).toBeUndefined();
  expect(allOrDays(before)).toBe(before);
  vi.useRealTimers();
});
