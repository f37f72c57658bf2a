import { afterAll, beforeAll, expect, test } from 'vitest';
import { packDate } from '../../src/core/dates.ts';
import type { CaseSyncState } from '../../src/database/sync/caseSyncStates.ts';
import { compareHeaders } from '../../src/synchronization/case/caseHeadersDownload.ts';
import { mapCase } from '../../src/synchronization/case/caseMapping.ts';
import type { CaseReply, UsageReply } from '../../src/synchronization/case/caseReply.ts';
import { mapUsage } from '../../src/synchronization/usage/usageMapping.ts';
import { type Client, openClient } from './devserverClient.ts';

let company: Client;
let sample: CaseReply;

beforeAll(async () => {
  company = await openClient();
  [sample] = await company.call('getCaseService', { caseId: '2101' });
});
afterAll(() => company.close());

const line = (values: Partial<UsageReply>): UsageReply => ({
  ...(sample.caseUsageFull[0] as UsageReply),
  catalog: 'A-1',
  description: 'Plate',
  lotCode: 'L1',
  kitItemId: 900,
  quantity: 4,
  externalQuantity: 0,
  inventoryLoc: 12,
  externalInventoryLoc: 13,
  warehouseId: 5,
  replShipMethod: '7',
  ...values,
});

test.each([
  [
    'with a kit item if a kit of the case contains the item',
    { usageTypeId: 1 },
    { kitItemId: 900, externalQuantity: 0, warehouseId: 5 },
  ],
  [
    'without a kit item if no kit of the case contains the item',
    { usageTypeId: 1, catalog: 'A-2' },
    { kitItemId: '', externalQuantity: 4 },
  ],
  [
    'without a kit item if the kits contain the lot only in capital letters',
    { usageTypeId: 1, lotCode: 'l1' },
    { kitItemId: '', externalQuantity: 4 },
  ],
  [
    'without a kit item if the unit is from the catalog',
    { usageTypeId: 2 },
    { kitItemId: '', quantity: 1, externalInventoryLoc: 12, total: null },
  ],
  [
    'with a kit item if the unit is from a stock location',
    { usageTypeId: 3, replShipMethod: '' },
    { kitItemId: 900, quantity: 1, warehouseId: '0' },
  ],
])('converts a usage line from the server into a row %s', (_, values, expected) => {
  const { rows } = mapUsage([line(values)], '900||A-1||L1,901||A-3||L3||more');
  expect(rows).toMatchObject([expected]);
});

test('writes prices with two decimals into the rows and the packed texts', () => {
  const external = line({ id: 1, usageTypeId: 2, unitListPrice: 12.5, unitActualPrice: '', notes: null });
  const { rows, externalItems, usedItems } = mapUsage([external, line({ id: 2, usageTypeId: 1 })], '');
  expect(rows[0]).toMatchObject({ unitListPrice: '12.50', unitActualPrice: '0.00' });
  const [first = '', second = ''] = externalItems.split(',');
  expect(first.split('||')).toMatchObject({ length: 12, 0: '1', 6: '12.50', 7: '0.00', 9: 'null' });
  expect(second.split('||')[0]).toBe('2');
  expect(usedItems.split(',')).toHaveLength(1);
});

test('converts a case from the server into the records of the local tables', () => {
  const entity: CaseReply['caseServiceEntityWS'] = {
    ...sample.caseServiceEntityWS,
    sex: 'Male',
    revisionSurgery: null,
    coverageRepID: 1004,
    assignedKits: '11||TEMP-Knee||3||2||7~~12||Hip||3||2||1',
    notes: 'Left || right||61||x||Ann Lee||2024-03-05 14:07:09~~cut off',
  };
  const caseOrderPOWS = [
    { businessUnitId: null, poNumber: 'X' },
    { businessUnitId: 9, poNumber: '' },
    { businessUnitId: 83, poNumber: 'A1' },
  ];
  const reply = { ...sample, caseServiceEntityWS: entity, caseOrderPOWS };
  const { header, fullCase, kits, notes } = mapCase(reply, true);
  expect(header).toMatchObject({ sex: 'M', isRevisionSurgery: null, noSave: '', updateDetail: 1 });
  expect(fullCase).toMatchObject({
    sex: 'M',
    coverageRepId: 1004,
    assignedKits: '11||TEMP-Knee||3||2||7,12||Hip||3||2||1',
    po: '"9||null","83||A1"',
  });
  expect(kits).toMatchObject([{ id: '11', name: 'TEMP-Knee', caseKitInstanceStatusId: '7' }, { id: '12' }]);
  expect(notes).toEqual([
    { noteId: '61', changedBy: 'Ann Lee', changedDate: '2024||03||05||14||07||09', notes: 'Left || right' },
  ]);
  expect(mapCase(reply, false).fullCase.po).toBe(sample.caseServiceEntityWS.po);
  const incomplete = { ...reply, caseRequestedInventoryWS: undefined } as unknown as CaseReply;
  expect(() => mapCase(incomplete, true)).toThrow();
});

/** Returns a time by the server's clock, always on the same day. */
const at = (hour: string) => `2030||03||05||${hour}||00||00`;

test.each<[string, string, Partial<CaseSyncState> | undefined, 'fresh' | 'changed' | undefined]>([
  ['downloads a case that is not on the device', at('10'), undefined, 'fresh'],
  ['downloads a case without a time of change on the device', at('10'), { modifiedDate: '' }, 'changed'],
  ['downloads a case that has changed on the server', at('11'), {}, 'changed'],
  ['does not download a case that has not changed', at('10'), {}, undefined],
  ['downloads a case whose time of change is earlier on the server', at('09'), {}, 'changed'],
  ['downloads an unchanged case that is marked for download', at('10'), { updateDetail: 1 }, 'changed'],
  ['does not download a case without a time of change on the server', '', {}, undefined],
  ['downloads a case without a full row', at('10'), { fullRowTime: null }, 'fresh'],
  ['does not download an unsent case', at('11'), { isUnsent: 1 }, undefined],
])('%s', (_, timestamp, state, expected) => {
  const known = { id: 5001, modifiedDate: at('10'), updateDetail: 0, isUnsent: 0 };
  const states = state ? [{ ...known, fullRowTime: Date.UTC(2031, 0), ...state } as CaseSyncState] : [];
  const header = { id: 5001, branchId: 1, procDateTime: packDate('2030-03-09') };
  const { fresh, changed } = compareHeaders([{ id: '5001', timestamp }], [header], states);
  expect({ fresh: fresh.length, changed: changed.length }).toEqual({
    fresh: expected === 'fresh' ? 1 : 0,
    changed: expected === 'changed' ? 1 : 0,
  });
});
