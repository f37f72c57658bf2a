import { beforeEach, expect, test } from 'vitest';
import { assignedKits } from '../../src/database/case/assignedKits.ts';
import { casePhotoData } from '../../src/database/case/casePhotoData.ts';
import { casePhotoList } from '../../src/database/case/casePhotoList.ts';
import { caseShipmentTracking } from '../../src/database/case/caseShipmentTracking.ts';
import { caseShippingInstructions } from '../../src/database/case/caseShippingInstructions.ts';
import { caseSignatures } from '../../src/database/case/caseSignatures.ts';
import { type KitItem, KitItems } from '../../src/database/case/KitItems.ts';
import { loanerBankRequest } from '../../src/database/case/loanerBankRequest.ts';
import { executeNonQuery } from '../../src/database/commands.ts';
import { emptyTables } from './caseSample.ts';

beforeEach(emptyTables);

const item = (id: number, kitId: number, values: Partial<KitItem> = {}): KitItem => ({
  id,
  kitId,
  catNum: `C${id}`,
  desc: 'Bone screw',
  lotCode: 'L1',
  listPrice: 1,
  currencyCode: 'USD',
  statusCode: 1,
  rfid: `0${id}`,
  ...values,
});
const kit = (id: number, caseKitInstanceStatusId: number) => ({
  id,
  name: 'Kit',
  locationId: 3,
  statusId: 1,
  caseKitInstanceStatusId,
});

test('finds and counts the items in the kits of a case', async () => {
  await assignedKits.saveMultiple(7, 5001, [kit(1, 1), kit(2, 7)]);
  await assignedKits.saveMultiple(7, 5002, [kit(1, 1)]);
  await KitItems.saveMultiple(7, [
    item(12, 1, { catNum: 'AB-12', desc: 'Plate' }),
    item(11, 1, { catNum: 'AB 12' }),
    item(13, 1, { catNum: '' }),
    item(10, 2),
    item(10, 9),
  ]);
  await KitItems.saveMultiple(8, [item(14, 1)]);
  const found = async (catNum: string, desc = '', page = 0, size = 0) =>
    (await KitItems.selectByCaseIdPaged(7, 5001, catNum, '', desc, '', page, size)).map(({ id }) => id);
  expect(await found('')).toEqual([11, 12]);
  expect(await found('ab 12')).toEqual([11, 12]);
  expect(await found('b 12')).toEqual([]);
  expect(await found('', 'LAT')).toEqual([12]);
  expect(await found('', '', 1, 1)).toEqual([12]);
  expect(await KitItems.selectByCaseId(7, 5001)).toHaveLength(4);
  expect(await KitItems.selectByCaseIdRFID(7, 5001, '10')).toEqual([]);
  expect(await KitItems.selectByCaseIdRFID(7, 5001, '010')).toMatchObject([{ id: 10, caseId: 5001 }]);
  expect([await KitItems.count(7), await KitItems.getKitInstanceCount(7)]).toEqual([4, 3]);
  expect(await KitItems.selectCount(7, 1)).toBe(3);
  expect((await KitItems.select(7, 2, 1, 1)).map(({ id }) => id)).toEqual([11, 12]);
});

test('keeps the signature strokes that were drawn on the device until somebody else signs', async () => {
  await caseSignatures.insertSalesRepSignature(7, 5001, 'Ann', 'strokes');
  await expect(caseSignatures.insertAccountSignature(7, 5001, 'Bob', 'x')).rejects.toThrow('UNIQUE');
  await caseSignatures.saveSignaturePath(7, 5001, '/account', 'Bob', '/rep', 'Ann');
  expect(await caseSignatures.select(7, 5001)).toMatchObject({
    accountSignatureUrl: '/account',
    accountSignatureName: 'Bob',
    salesRepSignatureUrl: '/rep',
    salesRepSignatureName: 'Ann',
    salesRepSignatureData: 'strokes',
  });
  await caseSignatures.saveSignaturePath(7, 5001, '/account', 'Bob', '/rep', 'Cem');
  expect(await caseSignatures.select(7, 5001)).toMatchObject({ salesRepSignatureData: null });
  expect(await caseSignatures.select(8, 5001)).toBeNull();
});

test('stores empty texts if the user clears the shipping instructions, and only the last of several instructions', async () => {
  await caseShippingInstructions.update(7, 1000, { attention: 'Ann' });
  await caseShippingInstructions.update(7, 1000, { attention: '', shipToAddressId: 0 });
  const stored = { attention: '', shipToAddressId: '', arriveByDate: '', shippingMethodId: '' };
  expect(await caseShippingInstructions.select(7, 1000)).toEqual({ userId: 7, id: 1000, ...stored });
  await caseShippingInstructions.updateMultiple(7, 1000, [{ attention: 'Bob' }, { attention: 'Cem' }]);
  expect(await caseShippingInstructions.select(7, 1000)).toMatchObject({ attention: 'Cem' });
});

test('treats a request to the loaner bank as unsent after a change on the device', async () => {
  const request = {
    branchId: 1,
    shipToAddressId: 2,
    attention: 'Ann',
    arriveByDate: '2030||01||01||08||00',
    shippingMethodId: 3,
    productSystemIds: '12||15',
  };
  await loanerBankRequest.save(7, { ...request, id: 9, caseId: 5001, loanerBankId: 4, caseStatusId: 1 });
  await loanerBankRequest.update(7, 5001, { ...request, attention: 'Bob' });
  const nothing = { id: null, loanerBankId: null, caseStatusId: null };
  expect(await loanerBankRequest.select(7, 5001)).toMatchObject({ ...request, attention: 'Bob', ...nothing });
  expect(await loanerBankRequest.select(7, 5002)).toEqual({});

  // If the server has no request, an unsent request is kept, and an accepted request is deleted.
  await loanerBankRequest.replaceAccepted(7, 5001, undefined);
  expect(await loanerBankRequest.select(7, 5001)).toMatchObject({ attention: 'Bob' });
  await loanerBankRequest.save(7, { ...request, id: 9, caseId: 5001, loanerBankId: 4, caseStatusId: 1 });
  await loanerBankRequest.replaceAccepted(7, 5001, undefined);
  expect(await loanerBankRequest.select(7, 5001)).toEqual({});
});

test('lists each shipment once, with the name of its carrier', async () => {
  const insert = (table: string, values: string) =>
    executeNonQuery('customer', `INSERT INTO ${table} (userId, id, branchId, name) VALUES ${values}`);
  await insert('shippingMethods', "(7, 1, 1, 'Ground'), (7, 1, 2, 'Ground')");
  await insert('loanerBankShippingMethods', "(7, 1, 1, 'Loan ground'), (7, 2, 1, 'Air')");
  const state = { shipmentStatus: 'Sent', trackingURL: '', trackingNumber: '1', country: 'US' };
  const shipments = [1, 2, 3].map((id) => ({
    ...state,
    caseId: 5001,
    shipmentId: 10 - id,
    shipmentCarrierId: id,
    kitsShipped: ['K1', 'K2'],
  }));
  await caseShipmentTracking.saveMultiple(7, shipments);
  expect(await caseShipmentTracking.select(7, 5001)).toMatchObject([
    { shipmentId: 8, name: 'Air', kitsShipped: 'K1,K2' },
    { shipmentId: 9, name: 'Ground' },
  ]);
});

test('keeps the picture of a photo as long as the photo is listed', async () => {
  const photo = { category: 0, comments: null, data: '', imageSize: 5, parts: null, side: null, view: null };
  await casePhotoList.replaceAll(7, 5001, [
    { ...photo, photoID: 1 },
    { ...photo, photoID: 2 },
  ]);
  await casePhotoData.save(7, 2, 'jpeg');
  await casePhotoList.replaceAll(7, 5001, [
    { ...photo, photoID: 2 },
    { ...photo, photoID: 3 },
    { ...photo, photoID: 4, imageSize: 0 },
  ]);
  expect(await casePhotoList.selectDataAllCat(7, 5001)).toEqual([2, 3]);
  expect(await casePhotoData.select(7, 2)).toBe('jpeg');
  await casePhotoList.replaceAll(7, 5002, [{ ...photo, photoID: 5 }]);
  expect(await casePhotoData.select(7, 2)).toBeUndefined();
});
