// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { noSummary } from '../../src/bl/case/caseSummary.ts';
import type { OpenCase } from '../../src/bl/case/openCase.ts';
import { locationInventory } from '../../src/bl/lists/locationInventory.ts';
import { toastMsg } from '../../src/core/toastMsg.ts';
import { KitItems } from '../../src/database/case/KitItems.ts';
import { usage } from '../../src/database/usage/usage.ts';
import type { UsageLine } from '../../src/database/usage/usageReads.ts';
import { cartPage } from '../../src/ui/usage/cart.ts';
import { itemDetailPage } from '../../src/ui/usage/itemDetail.ts';
import { assignedKitsPicker } from '../../src/ui/usage/itemPickers.ts';
import { lineEditPage } from '../../src/ui/usage/lineEdit.ts';
import { stockPicker } from '../../src/ui/usage/stockPicker.ts';
import { usageHubPage } from '../../src/ui/usage/usageHub.ts';
import { unit } from './caseSample.ts';
import { drawn } from './drawn.ts';
import { sampleCase } from './openCaseSample.ts';

const text = (element: Element | null) => element?.textContent?.replace(/\s+/g, ' ').trim();
const line = (values: Partial<UsageLine>) => ({ ...unit, id: '1,2', quantity: 2, ...values }) as UsageLine;

function cart(lines: readonly Partial<UsageLine>[], values: Partial<OpenCase> = {}) {
  const { settings } = sampleCase();
  const signing = { ...settings, usageSignatureCaptureAccountRep: 1 };
  const openCase = sampleCase({}, { settings: signing, ...values });
  return drawn(cartPage, { openCase, lines: lines.map(line), selectedId: 2 });
}

test('lets the user change the selected line, but nothing if the usage can no longer be changed', () => {
  const open = cart([{}, { id: '3', quantity: 1 }]);
  expect([...open.querySelectorAll('output')].map(text)).toEqual(['2', '\u00D71']);
  expect(text(open.querySelector('#lnkCaseDetailListUsageAccountSignature'))).toBe('AccountNo');
  expect(open.querySelector('#lnkCaseDetailListUsageSalesRepSignature')).toBeNull();
  const passedOn = cart([{}], { usageStatus: 2 });
  expect(passedOn.querySelectorAll('.content button')).toHaveLength(0);
});

test('shows the price of lines that differ only in their price', () => {
  const lines = ['100.00', '210.50', '210.50'].map((unitActualPrice, at) =>
    line({ id: String(at + 1), lotCode: at < 2 ? 'L1' : 'L2', unitListPrice: 210.5, unitActualPrice }),
  );
  const page = drawn(cartPage, { openCase: sampleCase(), lines });
  expect(
    [...page.querySelectorAll('.itemText')].map((one) => /\d+\.\d\d/.exec(one.textContent)?.[0]),
  ).toEqual(['100.00', '210.50', undefined]);
});

test('marks the values that the server has refused', () => {
  const known = { RFID: '900', catNum: 'AB1', lotCode: 'X', statusId: 3, status: 'Used up' };
  const page = cart([{ rfid: '900' }, { id: '3', rfid: '901' }, { id: '4', isInValid: 1 }], {
    refusedTags: [known],
  });
  const marks = [...page.querySelectorAll('#ulUsageList li')].map((one) =>
    [...one.querySelectorAll('.mark')].map((mark) => `${text(mark.parentElement)}`),
  );
  expect(marks).toEqual([
    ['Lot Code L1 RFID mismatch', 'RFID (decimal): 900 Item Status:Used up'],
    ['RFID (decimal): 901 Invalid RFID'],
    ['AB-1 Invalid Catalog Number'],
  ]);
  expect(text(page.querySelector('.due'))).toBe('Fix errors and Save the Case again.');
});

test('only lets the user view the usage if it can no longer be changed', () => {
  const greyed = (usageStatus: number) =>
    [
      ...drawn(usageHubPage, {
        openCase: sampleCase({}, { usageStatus }),
        summary: noSummary,
      }).querySelectorAll('li button'),
    ].map((row) => (row as HTMLButtonElement).disabled);
  expect([greyed(1), greyed(3)]).toEqual([
    [false, false, false],
    [true, true, false],
  ]);
});

test('shows only those details of an item that its list contains', () => {
  const rows = (item: typeof itemDetailPage.record.item) =>
    [...drawn(itemDetailPage, { openCase: sampleCase(), item }).querySelectorAll('li')].map(text);
  expect(rows({ catalog: 'A', description: 'B' })).toEqual(['Catalog #A', 'DescriptionB']);
  expect(
    rows({ catalog: 'A', description: 'B', lotCode: '', kitName: '', available: 0, rfid: '255' }),
  ).toEqual([
    'Catalog #A',
    'Lot Code',
    'DescriptionB',
    'RFID (decimal)255',
    'RFID (hex)ff',
    'Kit Name',
    'Available0',
  ]);
});

test('ignores an empty text, a barcode and 2.5 in the field for the quantity', () => {
  const showMsg = vi.spyOn(toastMsg, 'showMsg').mockReturnValue();
  const page = drawn(lineEditPage, { openCase: sampleCase(), line: line({}), quantity: 2 });
  const field = page.querySelector<HTMLInputElement>('#lblUsageQuantity');
  if (!field) throw new Error('The page has no field for the quantity.');
  const entered = ['12', '', '0100888123456', '2.5', '0'].map((text) => {
    field.value = text;
    field.dispatchEvent(new Event('change'));
    return lineEditPage.record.quantity;
  });
  expect(entered).toEqual([12, 12, 12, 12, 0]);
  expect(field.maxLength).toBe(-1);
  expect(showMsg.mock.calls.flat()).toEqual([
    expect.stringContaining('0100888123456'),
    expect.stringContaining('2.5'),
  ]);
});

test('searches again if the user types the same text a second time', async () => {
  vi.useFakeTimers();
  const openCase = sampleCase();
  const find = vi.spyOn(locationInventory, 'getPage').mockResolvedValue([]);
  Object.assign(stockPicker.record, { openCase });
  const field = drawn(stockPicker, {}).querySelector('#txtUsageLocationCatNum') as HTMLInputElement;
  const type = (entered: string) => {
    field.value = entered;
    field.dispatchEvent(new Event('input'));
  };
  for (const entered of ['AB', '', 'AB']) {
    type(entered);
    // The user types the next text at once after emptying the field.
    if (entered) await vi.advanceTimersByTimeAsync(1000);
  }
  expect(find).toHaveBeenCalledTimes(2);
  vi.useRealTimers();
});

test('still offers the next page of a large kit if an item of the first page is used', async () => {
  const kitItems = Array.from({ length: 50 }, (_, id) => ({ id, catNum: `AB-${id}` }));
  vi.spyOn(KitItems, 'selectByCaseIdPaged').mockResolvedValue(kitItems as never);
  vi.spyOn(usage, 'selectGroup').mockResolvedValue([line({ kitItemId: 1 })]);
  Object.assign(assignedKitsPicker.record, { openCase: sampleCase() });
  await assignedKitsPicker.refresh();
  await vi.waitFor(() => expect(assignedKitsPicker.record.items).toHaveLength(49));
  expect(drawn(assignedKitsPicker, {}).querySelector('#pullUp')).not.toBeNull();
});
