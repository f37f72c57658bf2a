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
  ['of a kit', { usageTypeId: 1 }, { kitItemId: 900, externalQuantity: 0, warehouseId: 5 }],
  ['in no kit', { usageTypeId: 1, catalog: 'A-2' }, { kitItemId: '', externalQuantity: 4 }],
  ['of another letter case', { usageTypeId: 1, lotCode: 'l1' }, { kitItemId: '', externalQuantity: 4 }],
  ['of kind 2', { usageTypeId: 2 }, { kitItemId: '', quantity: 1, externalInventoryLoc: 12, total: null }],
  ['of kind 3', { usageTypeId: 3, replShipMethod: '' }, { kitItemId: 900, quantity: 1, warehouseId: '0' }],
])('a usage line %s', (_, values, expected) => {
  const { rows } = mapUsage([line(values)], '900||A-1||L1,901||A-3||L3||more');
  expect(rows).toMatchObject([expected]);
});

test('prices have two decimals, in the rows and in the packed texts', () => {
  const external = line({ id: 1, usageTypeId: 2, unitListPrice: 12.5, unitActualPrice: '', notes: null });
  const { rows, externalItems, usedItems } = mapUsage([external, line({ id: 2, usageTypeId: 1 })], '');
  expect(rows[0]).toMatchObject({ unitListPrice: '12.50', unitActualPrice: '0.00' });
  const [first = '', second = ''] = externalItems.split(',');
  expect(first.split('||')).toMatchObject({ length: 12, 0: '1', 6: '12.50', 7: '0.00', 9: 'null' });
  expect(second.split('||')[0]).toBe('2');
  expect(usedItems.split(',')).toHaveLength(1);
});

test('a case is taken apart into its records', () => {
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

/** Packed times of one day on the server's clock. */
const at = (hour: string) => `2030||03||05||${hour}||00||00`;

test.each<[string, string, Partial<CaseSyncState> | undefined, 'fresh' | 'changed' | undefined]>([
  ['is new', at('10'), undefined, 'fresh'],
  ['has no date on the device', at('10'), { modifiedDate: '' }, 'changed'],
  ['has changed', at('11'), {}, 'changed'],
  ['has not changed', at('10'), {}, undefined],
  ['has an earlier date on the server', at('09'), {}, 'changed'],
  ['is to be downloaded although its date is the same', at('10'), { updateDetail: 1 }, 'changed'],
  ['has no date on the server', '', {}, undefined],
  ['has no full row', at('10'), { fullRowTime: null }, 'fresh'],
  ['is unsent', at('11'), { isUnsent: 1 }, undefined],
])('a case that %s', (_, timestamp, state, expected) => {
  const known = { id: 5001, modifiedDate: at('10'), updateDetail: 0, isUnsent: 0 };
  const states = state ? [{ ...known, fullRowTime: Date.UTC(2031, 0), ...state } as CaseSyncState] : [];
  const header = { id: 5001, branchId: 1, procDateTime: packDate('2030-03-09') };
  const { fresh, changed } = compareHeaders([{ id: '5001', timestamp }], [header], states);
  expect({ fresh: fresh.length, changed: changed.length }).toEqual({
    fresh: expected === 'fresh' ? 1 : 0,
    changed: expected === 'changed' ? 1 : 0,
  });
});
