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
  ["merges a new unit with a colleague's line that has the same kit item", [entered], [line], [2]],
  ['does not merge a new unit with the line of an accepted unit', [accepted, entered], [line], []],
  [
    'does not merge a new unit with the line of an accepted unit whose id is not known yet',
    [{ ...accepted, usageItemId: 0 }, entered],
    [line],
    [],
  ],
])('%s', (_, units, lines, ids) => {
  const plan = planUsage({ lines, units, removed: [], kitItems, isOvertaken: false });
  expect(plan.changed.map(({ id }) => id)).toEqual(ids);
  expect(plan.staying).toEqual(lines);
});

test('moves a line without a tag to an equal kit item if the tag of its kit item belongs to a new unit', () => {
  const alike = [...kitItems, { id: 91, catNum: 'AB12', lotCode: 'L1', rfid: '902' }];
  const units = [{ ...accepted, kitItemId: 91 }, entered];
  const plan = planUsage({ lines: [line], units, removed: [], kitItems: alike, isOvertaken: false });
  expect([plan.changed, plan.staying.map(({ kitItemId }) => kitItemId)]).toEqual([[], [91]]);
});

const kit = [90, 91, 92].map((id) => ({ id, catNum: 'AB12', lotCode: 'L1', rfid: id === 90 ? '901' : '' }));
const untagged = { ...entered, rfid: '', kitItemId: 91 };
const tagged = { ...line, id: 501, rfid: '901' };

/**
 * If several kit items are equal, each phone chooses one for a unit without a tag. Two phones can choose the same kit
 * item. In each row, the last unit was entered on this device.
 */
test.each<[string, UsageRow[], DownloadedUsage[], number[], number]>([
  [
    'gives a new unit another kit item if an earlier unit has moved to its kit item because of a tag',
    [accepted, untagged],
    [{ ...line, kitItemId: 91 }, tagged],
    [91, 90],
    92,
  ],
  [
    "gives a new unit another kit item if a colleague's unit has its kit item",
    [accepted, untagged],
    [line, { ...tagged, kitItemId: 91 }],
    [90, 91],
    92,
  ],
  [
    'does not merge a tagged unit whose answer was lost with a line without a tag',
    [{ ...entered, usageItemId: 0 }],
    [line],
    [91],
    90,
  ],
  [
    'merges a unit whose answer was lost with its line, even if the line has moved to another kit item',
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
  ['keeps its kit item if the server has no kit item for the unit', 0, [], [90], 90],
  ['keeps its kit item even if the server has another kit item for the unit', 92, [], [90, 92], 90],
  [
    "gets the kit item that the server has for the unit if a colleague's unit now has the old one",
    92,
    [{ ...line, id: 501 }],
    [90, 92],
    92,
  ],
  [
    "gets an equal kit item if a colleague's unit now has the old one, and the server has none for the unit",
    0,
    [{ ...line, id: 501 }],
    [90, 91],
    91,
  ],
  [
    "loses its kit item if a colleague's unit now has this kit item, and no equal one is free",
    0,
    [{ ...line, id: 501 }],
    [90],
    '',
  ],
])('a changed unit %s', (_, ofLine, others, ofKit, expected) => {
  const changed = { ...accepted, committedToServer: 0, serverValues: '{}' };
  const lines = [{ ...line, kitItemId: ofLine }, ...others];
  const kitItems = kit.filter(({ id }) => ofKit.includes(id));
  const plan = planUsage({ lines, units: [changed], removed: [], kitItems, isOvertaken: false });
  expect(plan.changed.map(({ kitItemId }) => kitItemId)).toEqual([expected]);
});

test('gives a changed unit the kit item of the corrected lot if the office has corrected the lot', () => {
  const changed = { ...accepted, committedToServer: 0, serverValues: '{}' };
  const lines = [{ ...line, lotCode: 'L2', kitItemId: 93 }];
  const plan = planUsage({ lines, units: [changed], removed: [], kitItems: kit, isOvertaken: false });
  expect(plan.changed).toMatchObject([{ lotCode: 'L2', kitItemId: 93 }]);
});

test('removes the kit item of a unit if an earlier unit now has it, and no equal one is free', () => {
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

test('removes the unit with the right price if several equal units have no known ids', () => {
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
