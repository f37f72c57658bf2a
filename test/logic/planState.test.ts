/** Tests which changes of a case are accepted if somebody else has changed the case, and what the user is told. */
import { expect, test, vi } from 'vitest';
import { readCaseSummary } from '../../src/bl/case/caseSummary.ts';
import { interruptedVisit } from '../../src/bl/case/interruptedVisit.ts';
import { changeCase, currentCase, type OpenCase } from '../../src/bl/case/openCase.ts';
import { saveCase } from '../../src/bl/case/saveCase.ts';
import { insertUsage } from '../../src/bl/usage/usage.ts';
import { packDate } from '../../src/core/dates.ts';
import { caseDetailService } from '../../src/synchronization/case/caseDetailsDownload.ts';
import { type CaseRow, caseRowGroups } from '../../src/ui/case/caseFields.ts';
import { unit } from './caseSample.ts';
import { company, download, findCase, me, open, session, startAnew, work } from './nextDevice.ts';

vi.mock(import('../../src/core/pause.ts'), () => ({ pause: async () => undefined }));

startAnew();

const refused = 'call the office and report them:\n';

test('does not cancel a case to which another user has added a unit', async () => {
  const onServer = findCase(({ statusId, usage }) => statusId === 1 && usage.length === 0);
  const openCase = await download(onServer);
  const [line] = findCase(({ usage }) => usage.length > 0).usage;
  Object.assign(onServer, { usage: [line], usageStatus: 1, usageTimestamp: '1' });
  changeCase(openCase, { caseStatusID: 9, caseCanceledCode: 5, po: 'MINE' });
  const { result, notice } = await saveCase(openCase);
  expect([result, notice?.text]).toEqual([
    'sent',
    expect.stringContaining(`${refused}Case Status: Cancelled`),
  ]);
  expect(onServer).toMatchObject({ statusId: 1, purchaseOrder: 'MINE' });
  expect((await open(onServer)).record).toMatchObject({ caseStatusID: 1, caseCanceledCode: '' });
});

test('refuses changes to the day, procedure and systems of a shipped case, but accepts used units', async () => {
  const onServer = findCase(({ statusId, systems }) => statusId === 1 && systems.length > 0);
  const openCase = await download(onServer);
  const { procedureId, surgeryTime, systems } = structuredClone(onServer);
  onServer.statusId = 4;
  changeCase(openCase, {
    surgeryDate: '2031-05-06',
    procedure: { id: 504, name: 'Other' },
    productSystems: [],
    coverageRep: { id: 1008, name: '' },
  });
  await insertUsage(openCase, { ...unit, catalog: 'vpk-f01', lotCode: 'A' });
  const { notice } = await saveCase(openCase);
  expect(notice?.text).toContain(`${refused}Procedure: Other\nSurgery Date: 2031-May-06`);
  expect(onServer).toMatchObject({ statusId: 4, procedureId, surgeryTime, systems, coverageRepId: 1008 });
  expect(onServer.usage.map(({ lotCode }) => lotCode)).toContain('A');
});

test.each([
  ['Kits Assigned', 2],
  ['Assembled', 3],
  ['Shipped', 4],
])(
  'keeps the systems and items of a case in status %s, and names the refused changes to the user',
  async (_, statusId) => {
    const onServer = findCase(({ statusId: status }) => status === 1);
    const [item, another] = company.company.sample.catalog;
    if (!item || !another) throw new Error('The catalog is empty.');
    const systems = [401, 402].map((productSystemId) => ({ productSystemId, categoryId: 301, quantity: 1 }));
    Object.assign(onServer, { procedureId: 501, systems, requestedItems: [{ item, quantity: 2 }] });
    const openCase = await download(onServer);
    const [first, second] = openCase.record.productSystems;
    if (!first || !second) throw new Error('The case asks for nothing.');
    onServer.statusId = statusId;
    const added = { caseId: openCase.id, inventoryItemId: another.id, catNum: another.catNum, qty: 1 };
    changeCase(openCase, { productSystems: [{ ...second, quantity: 7 }], requestedItems: [added] });
    const { notice } = await saveCase(openCase);
    expect(notice?.text).toContain(`${refused}${first.name}: 0\n${second.name}: 7\n${item.catNum}: 0`);
    expect(onServer.systems).toEqual(systems);
    expect(onServer.requestedItems).toEqual([
      { item, quantity: 2 },
      { item: another, quantity: 1 },
    ]);
  },
);

test('changes a consignment case with usage to status New, and does not ask the user to call the office', async () => {
  const onServer = findCase(({ statusId, usage }) => statusId === 7 && usage.length > 0);
  onServer.surgeryTime = packDate(new Date());
  const openCase = await download(onServer);
  changeCase(openCase, { caseStatusID: 1 });
  expect(await saveCase(openCase)).toMatchObject({ result: 'sent', notice: undefined });
  const again = await open(onServer);
  const { shippingInstructions } = again.record;
  changeCase(again, { shippingInstructions: { ...shippingInstructions, attention: 'Ruth' } });
  expect(await saveCase(again)).toMatchObject({ result: 'sent', notice: undefined });
  expect(onServer).toMatchObject({ statusId: 1, shippingInstructions: { attention: 'Ruth' } });
});

test('sends systems that were chosen off line after a consignment case was changed to status New', async () => {
  const onServer = findCase(({ statusId, usage }) => statusId === 7 && usage.length === 0);
  Object.assign(onServer, { procedureId: 501, systems: [], loanerBankRequest: undefined });
  const openCase = await download(onServer);
  work('offLine');
  changeCase(openCase, { caseStatusID: 1 });
  await saveCase(openCase);
  const reopened = await open(onServer);
  const system = { id: 401, name: 'Primary', categoryId: 301, categoryName: 'Knee', quantity: 2 };
  changeCase(reopened, { productSystems: [system] });
  work('onLine');
  expect((await saveCase(reopened)).notice).toBeUndefined();
  expect(onServer).toMatchObject({ statusId: 1, systems: [{ productSystemId: 401, quantity: 2 }] });
});

test('tells a user who has added a unit that the office has cancelled the case, and still shows the unit', async () => {
  const onServer = findCase((one) => one.statusId === 1 && one.usage.length === 0 && !one.loanerBankRequest);
  const openCase = await download(onServer);
  onServer.statusId = 9;
  await insertUsage(openCase, { ...unit, catalog: 'VPK-F01', lotCode: 'A' });
  const { result, notice } = await saveCase(openCase);
  expect([result, notice?.text]).toEqual([
    'sent',
    expect.stringMatching(/has cancelled this case.*\nVPK-F01, A$/),
  ]);
  const usageRow = caseRowGroups
    .flat()
    .find((row) => 'id' in row && row.id === 'caseDetailListUsage') as CaseRow;
  const cancelled = await open(onServer);
  expect(cancelled.record.caseStatusID).toBe(9);
  expect(usageRow.isShown?.(cancelled, await readCaseSummary(cancelled))).toBe(true);
});

test('a changed quantity does not undo the procedure and the systems that the office has chosen', async () => {
  const onServer = findCase(({ statusId, systems }) => statusId === 1 && systems.length > 0);
  const openCase = await download(onServer);
  const [first, ...others] = openCase.record.productSystems;
  if (!first) throw new Error('The case asks for nothing.');
  const added = { productSystemId: 441, categoryId: 305, quantity: 1 };
  Object.assign(onServer, { procedureId: 502, systems: [...onServer.systems, added] });
  changeCase(openCase, { productSystems: [{ ...first, quantity: 7 }, ...others] });
  expect(await saveCase(openCase)).toMatchObject({ result: 'sent', notice: undefined });
  expect(onServer.procedureId).toBe(502);
  expect(onServer.systems).toContainEqual(added);
  expect(onServer.systems.map(({ quantity }) => quantity)).toContain(7);
});

test("keeps the office's correction of the freight, even if the answer to the user's upload was lost", async () => {
  const onServer = findCase(({ statusId }) => statusId === 1);
  const openCase = await download(onServer);
  changeCase(openCase, { freight: 50 });
  await company.dev('reply', { service: 'updateCaseHeaderNewV2', drop: 'after' });
  await saveCase(openCase);
  expect(onServer.freight).toBe(50);
  onServer.freight = 60;
  const { notice } = await saveCase(openCase);
  expect([onServer.freight, notice?.text]).toEqual([60, expect.stringContaining('Freight: 60')]);
});

test("tells the user the office's PO if the user's PO replaces it", async () => {
  const onServer = findCase(({ statusId }) => statusId === 1);
  const openCase = await download(onServer);
  onServer.purchaseOrder = 'OFFICE';
  changeCase(openCase, { po: 'MINE' });
  const { notice } = await saveCase(openCase);
  expect([onServer.purchaseOrder, notice?.text]).toEqual(['MINE', expect.stringMatching(/PO: OFFICE$/)]);
});

test('keeps the changes that the office made while the user was signed out in the middle of a case', async () => {
  const onServer = findCase(({ statusId, systems }) => statusId === 1 && systems.length > 0);
  const openCase = await download(onServer);
  const [first, ...others] = openCase.record.productSystems;
  if (!first) throw new Error('The case asks for nothing.');
  changeCase(openCase, { productSystems: [{ ...first, quantity: 7 }, ...others], po: 'MINE' });
  currentCase.close();
  const added = { productSystemId: 441, categoryId: 305, quantity: 1 };
  const systems = [...onServer.systems, added];
  Object.assign(onServer, { systems, purchaseOrder: 'OFFICE', freight: 60 });
  await interruptedVisit.signIn(session());
  await caseDetailService('north', me, session().sessionId, undefined, onServer.id);
  // The user leaves the home page before the case is open again.
  await interruptedVisit.resume(() => false);
  expect(currentCase.get()).toBeUndefined();
  await interruptedVisit.resume(() => true);
  const again = currentCase.get() as OpenCase;
  expect(again.record).toMatchObject({ po: 'MINE', freight: 60 });
  const { notice } = await saveCase(again);
  expect(onServer.systems).toEqual([{ ...systems[0], quantity: 7 }, ...systems.slice(1)]);
  expect([onServer.purchaseOrder, notice?.text]).toEqual(['MINE', expect.stringMatching(/PO: OFFICE$/)]);
});

test("tells the user which shipping details of another user were replaced, and that the user's own request was refused", async () => {
  const onServer = findCase((one) => one.statusId === 1 && !one.loanerBankRequest);
  const systems = [411, 412].map((productSystemId) => ({ productSystemId, categoryId: 302, quantity: 1 }));
  Object.assign(onServer, { procedureId: 503, systems });
  const openCase = await download(onServer);
  const shipment = {
    shipToAddressId: 11,
    shippingMethodId: 91,
    attention: 'Ann',
    arriveByDate: '2031||05||01||00||00',
  };
  onServer.shippingInstructions = { ...shipment, attention: 'Ruth' };
  onServer.loanerBankRequest = { ...shipment, id: 7, productSystemIds: [412] };
  changeCase(openCase, {
    shippingInstructions: shipment,
    loanerBankRequest: { ...shipment, productSystemIds: '411' },
  });
  const { notice } = await saveCase(openCase);
  // The notice contains all replaced values, because somebody may have to enter them again. It shows ids, because the
  // device has no names.
  const lost = 'Arrive By: 2031-May-01, Ship To: 11, Ship Via: 91, Attention: Ruth';
  expect(notice?.text).toContain(`replaced these:\nLocal Branch Shipping Instructions: ${lost}`);
  expect(notice?.text).toContain(`${refused}Request to the loaner bank`);
  expect(onServer).toMatchObject({
    shippingInstructions: { attention: 'Ann' },
    loanerBankRequest: { productSystemIds: [412] },
  });
});
