import { expect, test } from 'vitest';
import { findKitLinks, getAvailableAssignedItems } from '../../src/database/usage/kitLinks.ts';
import { packUsage } from '../../src/synchronization/usage/usageRequests.ts';

const unit = { id: 1, catalog: 'AB12', lotCode: 'L1', rfid: '', kitItemId: '' as const };
const item = { id: 90, catNum: 'AB-12', lotCode: 'l-1', rfid: '' };

test.each([
  ['without the dashes of the item', [unit], [item], [90]],
  ['with dashes that the item lacks', [{ ...unit, catalog: 'A-B12' }], [{ ...item, catNum: 'AB12' }], []],
  ['without a lot, as the item', [{ ...unit, lotCode: '' }], [{ ...item, lotCode: 'NO_LOTCODE' }], [90]],
  ['of another lot', [{ ...unit, lotCode: 'L2' }], [item], []],
  ['twice, of which one is in the kit', [unit, { ...unit, id: 2 }], [item], [90]],
  ['whose item another unit has', [unit, { ...unit, id: 2, kitItemId: 90 }], [item], []],
  [
    'by its tag, whatever the number',
    [{ ...unit, rfid: '900', catalog: 'X' }],
    [{ ...item, rfid: '900' }],
    [90],
  ],
  [
    'gives the item of a tag back, and takes one alike that is free',
    [
      { ...unit, kitItemId: 90 },
      { ...unit, id: 2, rfid: '900' },
    ],
    [
      { ...item, rfid: '900' },
      { ...item, id: 91, rfid: '901' },
    ],
    [91, 90],
  ],
  [
    'gives it back also where none alike is free',
    [
      { ...unit, kitItemId: 90 },
      { ...unit, id: 2, rfid: '900' },
    ],
    [{ ...item, rfid: '900' }],
    ['', 90],
  ],
  [
    'whose item a tag has, with none alike that is free',
    [unit, { ...unit, id: 2, rfid: '900' }],
    [{ ...item, rfid: '900' }],
    [90],
  ],
  ['with a tag that no item has', [{ ...unit, rfid: '901' }], [item], []],
])('a unit %s', (_, units, items, linked) => {
  expect(findKitLinks(units, items).map(({ kitItemId }) => kitItemId)).toEqual(linked);
});

test('an item of the kit is offered until a unit has its id, whatever number was entered', () => {
  const items = [item, { ...item, id: 91 }];
  expect(getAvailableAssignedItems(items, [{ kitItemId: 90 }])).toEqual([items[1]]);
});

test('a unit is sent as one text, in which nothing that was typed can shift the fields', () => {
  const row = {
    ...unit,
    userId: 7,
    caseId: 5001,
    quantity: 1,
    inventoryLoc: 12,
    externalInventoryLoc: 12,
    shipTo: 11,
    replShipMethod: 0,
    notes: 'a"b\\c||d',
    unitListPrice: 12.5,
    unitActualPrice: '12.50',
    total: null,
    priceException: null,
    externalQuantity: 1,
    warehouseId: null,
    externalWarehouseId: null,
    committedToServer: 0,
    date: '',
    currencyCode: 'USD',
    description: null,
    isInValid: 0,
    usageItemId: 77,
    usageTypeId: 3,
    serverValues: null,
    sentValues: null,
    sending: 0,
    inventoryLocation: null,
    shipToLocation: null,
    state: '',
  };
  expect(
    packUsage([
      { ...row, quantity: 0 },
      { ...row, kitItemId: 90, rfid: '900' },
      { ...row, catalog: 'AB|12', lotCode: 'L1|', notes: '', quantity: 2 },
    ]),
  ).toEqual([
    '1||AB12||L1||||11||12||12.5||12.50||0||a b c  d||||900||77||3||1',
    '2||AB 12||L1 ||||11||12||12.5||12.50||0||||||||77||3||2',
  ]);
});
