import { expect, test } from 'vitest';
import { findKitLinks, getAvailableAssignedItems } from '../../src/database/usage/kitLinks.ts';
import { packUsage } from '../../src/synchronization/usage/usageRequests.ts';

const unit = { id: 1, catalog: 'AB12', lotCode: 'L1', rfid: '', kitItemId: '' as const };
const item = { id: 90, catNum: 'AB-12', lotCode: 'l-1', rfid: '' };

test.each([
  ['links a unit to its kit item if the number of the unit has no dashes', [unit], [item], [90]],
  [
    'does not link a unit to a kit item if only the number of the unit has dashes',
    [{ ...unit, catalog: 'A-B12' }],
    [{ ...item, catNum: 'AB12' }],
    [],
  ],
  [
    'links a unit without a lot to a kit item without a lot',
    [{ ...unit, lotCode: '' }],
    [{ ...item, lotCode: 'NO_LOTCODE' }],
    [90],
  ],
  ['does not link a unit to a kit item with another lot', [{ ...unit, lotCode: 'L2' }], [item], []],
  [
    'links only one of two equal units if the kit contains one item',
    [unit, { ...unit, id: 2 }],
    [item],
    [90],
  ],
  [
    'does not link a unit to the kit item of another unit',
    [unit, { ...unit, id: 2, kitItemId: 90 }],
    [item],
    [],
  ],
  [
    'links a unit by its tag, even if the number is different',
    [{ ...unit, rfid: '900', catalog: 'X' }],
    [{ ...item, rfid: '900' }],
    [90],
  ],
  [
    'moves a unit to an equal kit item if the tag of its kit item belongs to another unit',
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
    'removes the link of a unit if the tag of its kit item belongs to another unit, and no equal item is free',
    [
      { ...unit, kitItemId: 90 },
      { ...unit, id: 2, rfid: '900' },
    ],
    [{ ...item, rfid: '900' }],
    ['', 90],
  ],
  [
    'links a kit item with a tag only to the unit with this tag',
    [unit, { ...unit, id: 2, rfid: '900' }],
    [{ ...item, rfid: '900' }],
    [90],
  ],
  ['does not link a unit with a tag that no kit item has', [{ ...unit, rfid: '901' }], [item], []],
])('%s', (_, units, items, linked) => {
  expect(findKitLinks(units, items).map(({ kitItemId }) => kitItemId)).toEqual(linked);
});

test('offers a kit item until a unit is linked to it', () => {
  const items = [item, { ...item, id: 91 }];
  expect(getAvailableAssignedItems(items, [{ kitItemId: 90 }])).toEqual([items[1]]);
});

test('packs a unit into one text, and removes typed characters that would separate its fields', () => {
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
