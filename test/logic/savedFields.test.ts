/** Tests that a save changes exactly the fields that the user has changed. */
import { expect, test, vi } from 'vitest';
import type { SurgicalCase } from '../../devserver/data/surgicalCase.ts';
import { type CaseRecord, changeCase, noChoice, type OpenCase } from '../../src/bl/case/openCase.ts';
import { openStoredCase } from '../../src/bl/case/openStoredCase.ts';
import { clearProductSystem } from '../../src/bl/case/productSystems.ts';
import { setItemQuantity } from '../../src/bl/case/requestedItems.ts';
import { saveCase } from '../../src/bl/case/saveCase.ts';
import { readShippingLists } from '../../src/bl/case/shippingLists.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { defaultPreferences, setUp } from '../../src/database/session/setUp.ts';
import { caseDetailService } from '../../src/synchronization/case/caseDetailsDownload.ts';
import { company, me, startEmpty } from './emptyDevice.ts';
import { sendMarked } from './nextDevice.ts';

vi.mock(import('../../src/core/dialogs.ts'), () => ({ showError: vi.fn(async () => true) }));

const session = () => currentSession.select();

function work(appMode: 'onLine' | 'offLine'): void {
  setUp.set({ ...defaultPreferences, appMode });
}

startEmpty();

async function open(caseId: number): Promise<OpenCase> {
  const openCase = await openStoredCase(caseId);
  if (!openCase) throw new Error(`No case ${caseId}.`);
  return openCase;
}

/** Downloads a new case without a loaner request. Returns the case on the device, and the case on the server. */
async function download(): Promise<[OpenCase, SurgicalCase]> {
  const cases = [...company.company.sample.cases.values()];
  const found = cases.find((one) => one.statusId === 1 && one.salesRepId === me && !one.loanerBankRequest);
  if (!found) throw new Error('The sample has no new case.');
  await caseDetailService('north', me, session().sessionId, undefined, found.id);
  return [await open(found.id), found];
}

/** Returns the message to the user. After a save in Off-line mode, also sends the case. */
async function save(openCase: OpenCase, appMode: 'onLine' | 'offLine'): Promise<string | undefined> {
  work(appMode);
  const { notice } = await saveCase(openCase);
  work('onLine');
  return (appMode === 'offLine' ? await sendMarked() : notice)?.text;
}

test.each(['onLine', 'offLine'] as const)(
  'keeps all fields that only the office has changed (%s)',
  async (appMode) => {
    const [openCase, onServer] = await download();
    const changed = {
      surgeryTime: '2031||05||06||16||00',
      purchaseOrder: 'PO-7',
      freight: 12,
      patient: 'office',
      caseReference: 'R-1',
      shippingInstructions: {
        shipToAddressId: 11,
        attention: 'Ruth',
        arriveByDate: '',
        shippingMethodId: 91,
      },
      systems: [{ productSystemId: 401, categoryId: 301, quantity: 2 }],
      requestedItems: company.company.sample.catalog.slice(3, 4).map((item) => ({ item, quantity: 4 })),
    };
    Object.assign(onServer, changed);
    changeCase(openCase, {
      notes: 'Bring the long stems',
      caseIdentifier: { ...openCase.record.caseIdentifier, id: 'mine' },
    });
    expect(await save(openCase, appMode)).toMatch(/replaced these:\nCase Identifier: office$/);
    expect(onServer).toMatchObject({ ...changed, patient: 'mine' });
    expect(onServer.notes.map(({ text }) => text)).toContain('Bring the long stems');
    expect((await open(onServer.id)).record).toMatchObject({
      surgeryDate: '2031-05-06',
      surgeryTime: '16:00',
      po: 'PO-7',
      caseIdentifier: { id: 'mine' },
      shippingInstructions: { attention: 'Ruth' },
    });
  },
);

test('does not send a case if the server does not return its current version, and keeps its mark', async () => {
  const [openCase, onServer] = await download();
  const { modified } = onServer;
  changeCase(openCase, { po: 'PO-8' });
  for (const [reply, notice] of [
    [{ body: [] }, { text: expect.stringContaining('has deleted this case') }],
    [{ drop: 'before' }, { number: 1081 }],
  ] as const) {
    await company.dev('reply', { service: 'getCaseService', ...reply });
    expect(await saveCase(openCase)).toMatchObject({ result: 'notSent', notice });
  }
  expect([onServer.modified, (await open(onServer.id)).isUnsaved]).toEqual([modified, true]);
  expect(await saveCase(openCase)).toMatchObject({ result: 'sent' });
  expect(onServer.purchaseOrder).toBe('PO-8');
});

test.each(['onLine', 'offLine'] as const)(
  'stores and sends every field that the user changes (%s)',
  async (appMode) => {
    const [openCase, onServer] = await download();
    const { hospitals, physicians, catalog } = company.company.sample;
    const [item] = catalog;
    const hospital = hospitals.find(
      ({ id, branchId }) => id !== onServer.hospitalId && branchId === onServer.branchId,
    );
    const physician = physicians.find(
      ({ id, branchId }) => id !== onServer.physicianId && branchId === onServer.branchId,
    );
    const entered = {
      surgeryDate: '2031-05-06',
      surgeryTime: '16:00',
      coverageRep: { id: 1008, name: '' },
      hospital: { id: hospital?.id ?? 0, name: hospital?.name ?? '' },
      physician: { id: physician?.id ?? 0, name: physician?.fullName ?? '' },
      procedure: { id: 502, name: 'Other' },
      productSystems: [{ id: '401', name: 'Knee', categoryId: '301', categoryName: 'Knee', quantity: 3 }],
      requestedItems: [
        { caseId: onServer.id, inventoryItemId: item?.id ?? 0, catNum: item?.catNum ?? '', qty: 2 },
      ],
      preference: { id: '55', name: '' },
      caseIdentifier: { id: 'P-1', age: '44', genderKey: 'F' },
      isRevisionSurgery: true,
      manufRevised: { id: 2, name: '' },
      manufacturerCaseId: 'M-1',
      po: 'PO-9',
      freight: 7.5,
      shippingInstructions: {
        shipToAddressId: 11,
        attention: 'Ann',
        arriveByDate: '2031||05||01||00||00',
        shippingMethodId: 91,
      },
    } satisfies Partial<CaseRecord>;
    for (const field of Object.keys(entered) as (keyof typeof entered)[]) {
      changeCase(openCase, { [field]: entered[field] });
    }
    expect(await save(openCase, appMode)).toBeUndefined();
    expect(onServer).toMatchObject({
      surgeryTime: '2031||05||06||16||00',
      coverageRepId: 1008,
      hospitalId: hospital?.id,
      physicianId: physician?.id,
      procedureId: 502,
      systems: [{ productSystemId: 401, categoryId: 301, quantity: 3 }],
      preferenceCardId: '55',
      patient: 'P-1',
      age: 44,
      sex: 'Female',
      revisionSurgery: 1,
      revisionChoiceId: 2,
      caseReference: 'M-1',
      purchaseOrder: 'PO-9',
      freight: 7.5,
      shippingInstructions: entered.shippingInstructions,
    });
    const stored = await open(onServer.id);
    const withoutNames = (record: object) =>
      JSON.stringify(record, (key, value) => (key === 'name' ? '' : value));
    for (const field of Object.keys(entered) as (keyof typeof entered)[]) {
      expect([field, JSON.parse(withoutNames({ of: stored.record[field] }))]).toMatchObject([
        field,
        JSON.parse(withoutNames({ of: entered[field] })),
      ]);
    }
  },
);

test('sends shipping instructions that the user has emptied, and shows an address that is in no list', async () => {
  const [openCase, onServer] = await download();
  const shippingInstructions = {
    shipToAddressId: 11,
    attention: 'Ann',
    arriveByDate: '2031||05||01||00||00',
    shippingMethodId: 91,
  };
  changeCase(openCase, { shippingInstructions });
  expect((await readShippingLists(openCase)).addresses).toContainEqual({ id: 11, name: '11' });
  await save(openCase, 'onLine');
  changeCase(openCase, clearProductSystem(openCase.record));
  changeCase(openCase, { shippingInstructions: { ...openCase.record.shippingInstructions, attention: '' } });
  await save(openCase, 'onLine');
  expect(onServer.shippingInstructions).toEqual({
    ...{ shipToAddressId: 0, shippingMethodId: 0, attention: '' },
    arriveByDate: shippingInstructions.arriveByDate,
  });
  expect((await open(onServer.id)).record.shippingInstructions).toMatchObject({ attention: '' });
});

test('reads the card id "0" as no preference card, and keeps a card if no quantity is changed', async () => {
  const [openCase, onServer] = await download();
  onServer.preferenceCardId = '0';
  await caseDetailService('north', me, session().sessionId, undefined, onServer.id);
  expect((await open(onServer.id)).record.preference).toEqual(noChoice);
  const item = { caseId: onServer.id, inventoryItemId: 7, catNum: 'A', qty: 2 };
  changeCase(openCase, { requestedItems: [item], preference: { id: '55', name: 'Stems' } });
  setItemQuantity(openCase, 7, 2);
  expect(openCase.record.preference.id).toBe('55');
});
