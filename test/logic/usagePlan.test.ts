/** How a case's usage is brought together with another one of the server's. */
import { expect, test } from 'vitest';
import type { DownloadedUsage } from '../../src/database/usage/usage.ts';
import type { UsageRow } from '../../src/database/usage/usageReads.ts';
import { planUsage } from '../../src/synchronization/usage/usagePlan.ts';

const accepted = {
  id: 1,
  catalog: 'AB12',
  lotCode: 'L1',
  rfid: '',
  kitItemId: 90,
  usageItemId: 500,
  committedToServer: 1,
  serverValues: null,
  sending: 0,
} as UsageRow;
const line = { id: 500, catalog: 'AB12', lotCode: 'L1', rfid: '', kitItemId: 90 } as DownloadedUsage;
const entered = { ...accepted, id: 2, rfid: '901', usageItemId: null, committedToServer: 0 };
const kitItems = [{ id: 90, catNum: 'AB12', lotCode: 'L1', rfid: '901' }];

test.each<[string, UsageRow[], DownloadedUsage[], number[]]>([
  ["a colleague's line of the same kit item is the unit", [entered], [line], [2]],
  ['an accepted unit of this device is never taken for that', [accepted, entered], [line], []],
  ['nor is one whose id has not come yet', [{ ...accepted, usageItemId: 0 }, entered], [line], []],
])('%s', (_, units, lines, ids) => {
  const plan = planUsage({ lines, units, removed: [], kitItems, isOvertaken: false });
  expect(plan.changed.map(({ id }) => id)).toEqual(ids);
  expect(plan.staying).toEqual(lines);
});

test('an accepted unit without a tag leaves the item of a tag for one alike that is free', () => {
  const alike = [...kitItems, { id: 91, catNum: 'AB12', lotCode: 'L1', rfid: '902' }];
  const units = [{ ...accepted, kitItemId: 91 }, entered];
  const plan = planUsage({ lines: [line], units, removed: [], kitItems: alike, isOvertaken: false });
  expect([plan.changed, plan.staying.map(({ kitItemId }) => kitItemId)]).toEqual([[], [91]]);
});

const kit = [90, 91, 92].map((id) => ({ id, catNum: 'AB12', lotCode: 'L1', rfid: id === 90 ? '901' : '' }));
const untagged = { ...entered, rfid: '', kitItemId: 91 };
const tagged = { ...line, id: 501, rfid: '901' };

/** Each phone chooses for itself which of several alike an item without a tag is. The last unit is the one entered here. */
test.each<[string, UsageRow[], DownloadedUsage[], number[], number]>([
  [
    'a unit leaves its kit item to an earlier one that had to give way to a tag',
    [accepted, untagged],
    [{ ...line, kitItemId: 91 }, tagged],
    [91, 90],
    92,
  ],
  [
    'nor does it take that of an earlier one when a colleague has its own',
    [accepted, untagged],
    [line, { ...tagged, kitItemId: 91 }],
    [90, 91],
    92,
  ],
  [
    'a tagged unit that was not answered is no line without a tag',
    [{ ...entered, usageItemId: 0 }],
    [line],
    [91],
    90,
  ],
  [
    'one without a tag that was not answered is there, also when it had to give way to a tag',
    [{ ...untagged, kitItemId: 90, usageItemId: 0 }],
    [{ ...line, kitItemId: 91 }, tagged],
    [91, 90],
    91,
  ],
])('%s', (_, units, lines, ofLines, ofUnit) => {
  const plan = planUsage({ lines, units, removed: [], kitItems: kit, isOvertaken: false });
  expect(plan.staying.map(({ kitItemId }) => kitItemId)).toEqual(ofLines);
  expect([...plan.links, ...plan.changed, ...units.slice(-1)][0]?.kitItemId).toBe(ofUnit);
  expect(plan.changed).toHaveLength(ofLines.includes(ofUnit) ? 1 : 0);
});

test.each<[string, number, DownloadedUsage[], number[], number | string]>([
  ['keeps the kit item that was found for it since', 0, [], [90], 90],
  ['keeps the one to which it has moved since', 92, [], [90, 92], 90],
  ["takes that of its line where a colleague's has its own", 92, [{ ...line, id: 501 }], [90, 92], 92],
  ['takes another one alike where its line has none', 0, [{ ...line, id: 501 }], [90, 91], 91],
  ['or has none itself', 0, [{ ...line, id: 501 }], [90], ''],
])('a changed unit %s', (_, ofLine, others, ofKit, expected) => {
  const changed = { ...accepted, committedToServer: 0, serverValues: '{}' };
  const lines = [{ ...line, kitItemId: ofLine }, ...others];
  const kitItems = kit.filter(({ id }) => ofKit.includes(id));
  const plan = planUsage({ lines, units: [changed], removed: [], kitItems, isOvertaken: false });
  expect(plan.changed.map(({ kitItemId }) => kitItemId)).toEqual([expected]);
});

test('a changed unit whose lot the office has corrected has the kit item of that lot', () => {
  const changed = { ...accepted, committedToServer: 0, serverValues: '{}' };
  const lines = [{ ...line, lotCode: 'L2', kitItemId: 93 }];
  const plan = planUsage({ lines, units: [changed], removed: [], kitItems: kit, isOvertaken: false });
  expect(plan.changed).toMatchObject([{ lotCode: 'L2', kitItemId: 93 }]);
});

test('a unit whose kit item an earlier one has by now is from no kit, where that has no more of them', () => {
  const lines = [{ ...line, kitItemId: 91 }];
  const kitItems = kit.filter(({ id }) => id === 91);
  const plan = planUsage({
    lines,
    units: [accepted, untagged],
    removed: [],
    kitItems,
    isOvertaken: false,
  });
  expect(plan.links).toEqual([{ id: untagged.id, kitItemId: '' }]);
});

test('of equal units whose ids have not come, the one that is removed goes with its own price', () => {
  const [cheap, dear] = ['100.00', '210.50'].map((unitActualPrice) => ({
    unitActualPrice,
    priceException: 811,
  }));
  const lines = [dear, dear, cheap, cheap].map((price, index) => ({
    ...line,
    ...price,
    id: 500 + index,
    kitItemId: 0,
  }));
  const sent = { ...accepted, usageItemId: 0, kitItemId: '' } as const;
  const units = [dear, dear, cheap].map((price, index) => ({ ...sent, ...price, id: index + 1 }));
  const removed = [{ ...sent, ...cheap, id: 1, isStored: 1 as const }];
  const plan = planUsage({ lines, units, removed, kitItems: [], isOvertaken: false });
  expect(plan.staying.map(({ unitActualPrice }) => unitActualPrice).sort()).toEqual([
    '100.00',
    '210.50',
    '210.50',
  ]);
});
