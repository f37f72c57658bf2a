/** Tests what the loaner bank receives, and what the user is told, if the case has changed since the request. */
import { expect, test } from 'vitest';
import type { SurgicalCase } from '../../devserver/data/surgicalCase.ts';
import { chooseHospital } from '../../src/bl/case/caseChoices.ts';
import { lacksShipping } from '../../src/bl/case/loanerBank.ts';
import { changeCase, currentCase, type OpenCase } from '../../src/bl/case/openCase.ts';
import { readCase } from '../../src/bl/case/openStoredCase.ts';
import { saveCase } from '../../src/bl/case/saveCase.ts';
import { hospital } from '../../src/bl/lists/referenceLookUps.ts';
import { casePurge } from '../../src/bl/sync/casePurge.ts';
import { company, download, findCase, me, open, sendMarked, startAnew, work } from './nextDevice.ts';

startAnew();

const knee = (id: number) => ({ productSystemId: id, categoryId: 301, quantity: 1 });
const [primary, revision] = ['Velantra Primary Knee', 'Velantra Revision Knee'];

const shipTo = ({ hospitalId }: SurgicalCase) =>
  company.company.sample.hospitals.find(({ id }) => id === hospitalId)?.shipAddresses[0] ?? 0;

async function begin(isAccepted: boolean): Promise<[OpenCase, SurgicalCase]> {
  const onServer = findCase(({ statusId, usage }) => statusId === 1 && usage.length === 0);
  const shipment = {
    shipToAddressId: shipTo(onServer),
    shippingMethodId: 71,
    attention: 'Ann',
    arriveByDate: '2031||01||14||00||00',
  };
  Object.assign(onServer, {
    systems: [knee(401), knee(402)],
    surgeryTime: '2031||01||15||08||00',
    loanerBankRequest: isAccepted ? { ...shipment, id: 7, productSystemIds: [401, 402] } : undefined,
  });
  const openCase = await download(onServer);
  if (!isAccepted) changeCase(openCase, { loanerBankRequest: { ...shipment, productSystemIds: '401||402' } });
  return [openCase, onServer];
}

const takeOut = (openCase: OpenCase) =>
  changeCase(openCase, {
    productSystems: openCase.record.productSystems.filter(({ id }) => String(id) !== '401'),
  });
const cancel = (openCase: OpenCase) => changeCase(openCase, { caseStatusID: 9, caseCanceledCode: 5 });
const toNextDoor = (_: OpenCase, onServer: SurgicalCase) => {
  const { hospitals } = company.company.sample;
  const present = hospitals.find(({ id }) => id === onServer.hospitalId);
  const next = hospitals.find(({ id, branchId }) => branchId === present?.branchId && id !== present?.id);
  Object.assign(onServer, { hospitalId: next?.id });
};
const toWeekBefore = (_: OpenCase, onServer: SurgicalCase) =>
  Object.assign(onServer, { surgeryTime: '2031||01||08||08||00' });
const byOffice = (_: OpenCase, onServer: SurgicalCase) => Object.assign(onServer, { systems: [knee(402)] });
const assignKits = (onServer: SurgicalCase) => Object.assign(onServer, { statusId: 2 });

async function moveToNextHospital(openCase: OpenCase): Promise<void> {
  const { record, branch } = openCase;
  const all = await hospital.getHospitals(me);
  const next = all.find(({ id, branchId }) => branchId === branch.id && id !== record.hospital.id);
  await chooseHospital(openCase, next as (typeof all)[number]);
}

type Change = (openCase: OpenCase, onServer: SurgicalCase) => unknown;

test.each<[string, Change, readonly number[] | undefined, string | undefined]>([
  ['sends the request to the loaner bank if nothing has changed', () => undefined, [401, 402], undefined],
  [
    'sends the request without a system that the user has removed from the case',
    takeOut,
    [402],
    `not requested from the loaner bank:\n${primary}`,
  ],
  [
    'sends the request without a system that the office has removed from the case',
    byOffice,
    [402],
    `not requested from the loaner bank:\n${primary}`,
  ],
  ['sends no request if the user cancels the surgery', cancel, undefined, undefined],
  [
    'keeps the request until the user has chosen a carrier',
    ({ record }) => Object.assign(record.loanerBankRequest ?? {}, { shippingMethodId: '' }),
    undefined,
    `shipping information is missing. Please open the case, complete it and save it:\n${primary}\n${revision}`,
  ],
  [
    'keeps the request if the user chooses another hospital',
    moveToNextHospital,
    undefined,
    'shipping information is missing',
  ],
  [
    'keeps the request if the office moves the surgery to another hospital',
    toNextDoor,
    undefined,
    'shipping information is missing',
  ],
  [
    'keeps the request if the office moves the surgery to an earlier day',
    toWeekBefore,
    undefined,
    'shipping information is missing',
  ],
])('%s', async (_, change, asked, told) => {
  const [openCase, onServer] = await begin(false);
  await change(openCase, onServer);
  work('offLine');
  await saveCase(openCase);
  work('onLine');
  const notice = await sendMarked();
  expect(onServer.loanerBankRequest?.productSystemIds).toEqual(asked);
  if (told) expect(notice?.text).toContain(told);
  else expect(notice).toBeUndefined();
  // A request without complete shipping details stays on the device, even if the case is deleted there.
  const isWaiting = told?.startsWith('shipping') ?? false;
  currentCase.close();
  await casePurge.removeOldCases();
  expect(await readCase(onServer.id)).toBeUndefined();
  const { loanerBankRequest } = (await download(onServer)).record;
  expect(Boolean(loanerBankRequest && !loanerBankRequest.id)).toBe(isWaiting);
});

test.each<[string, Change, object, string]>([
  ['hospital', toNextDoor, { shipToAddressId: 0, arriveByDate: '2031||01||14||00||00' }, 'Ship To: '],
  ['day', toWeekBefore, { shipToAddressId: 4003, arriveByDate: '' }, 'Arrive By: 2031-Jan-14'],
])(
  'tells the user which shipping details no longer fit if the office has chosen another %s',
  async (_, move, sent, told) => {
    const [openCase, onServer] = await begin(false);
    const { loanerBankRequest, ...record } = openCase.record;
    changeCase(openCase, {
      ...record,
      loanerBankRequest: undefined,
      shippingInstructions: loanerBankRequest,
    });
    await move(openCase, onServer);
    const { notice } = await saveCase(openCase);
    expect(onServer.shippingInstructions).toMatchObject(sent);
    expect(notice?.text).toContain(`no longer fits it. Please open the case and choose again:\n${told}`);
  },
);

test.each<[string, Change, boolean]>([
  [
    'does not mention the request after a new note',
    (openCase) => changeCase(openCase, { notes: 'Thanks' }),
    false,
  ],
  [
    'asks the user to call the loaner bank after a change of the day',
    (openCase) => changeCase(openCase, { surgeryDate: '2031-01-08' }),
    true,
  ],
  [
    'does not mention the request after a change of the hour',
    (openCase) => changeCase(openCase, { surgeryTime: '11:00' }),
    false,
  ],
  ['asks the user to call the loaner bank after the removal of a system', takeOut, true],
  ['asks the user to call the loaner bank after a cancellation', cancel, true],
  ['asks the user to call the loaner bank after a change of the hospital', moveToNextHospital, true],
  [
    'does not mention the request after a new note if the office has assigned the kits',
    (openCase, onServer) => {
      assignKits(onServer);
      changeCase(openCase, { notes: 'Thanks' });
    },
    false,
  ],
])('if the loaner bank already has the request, a save %s', async (_, change, isTold) => {
  const [openCase, onServer] = await begin(true);
  await change(openCase, onServer);
  const { notice } = await saveCase(openCase);
  if (isTold)
    expect(notice?.text).toContain(
      `call them. They still have this request:\n${primary}\n${revision}\nArrive By: 2031-Jan-14`,
    );
  else expect(notice).toBeUndefined();
  expect((await saveCase(openCase)).notice).toBeUndefined();
  expect(onServer.loanerBankRequest).toMatchObject({ id: 7, productSystemIds: [401, 402] });
});

test('recognises a request whose answer was lost, even if the user has removed a system from the request', async () => {
  const [openCase, onServer] = await begin(false);
  takeOut(openCase);
  await company.dev('reply', { service: 'addLoanerBankRequest', drop: 'after' });
  expect(await saveCase(openCase)).toMatchObject({ result: 'notSent' });
  const { result, notice } = await saveCase(openCase);
  expect([result, notice?.text]).toEqual(['sent', expect.not.stringContaining('no longer accepts')]);
  expect(onServer.loanerBankRequest?.productSystemIds).toEqual([402]);
});

const refused = 'call the office and report them:\n';
const requestName = 'Request to the loaner bank';

test.each([
  ['New', 1, true],
  ['Kits Assigned', 2, false],
  ['Assembled', 3, true],
  ['Shipped', 4, false],
])(
  'if the office has changed the case to %s (status %i), the request is sent: %s',
  async (_, statusId, isSent) => {
    const [openCase, onServer] = await begin(false);
    onServer.statusId = statusId;
    const { result, notice } = await saveCase(openCase);
    expect([result, notice?.text]).toEqual([
      'sent',
      isSent ? undefined : expect.stringContaining(`${refused}${requestName}: ${primary}, ${revision}`),
    ]);
    expect(onServer.loanerBankRequest?.productSystemIds).toEqual(isSent ? [401, 402] : undefined);
    // A refused request is not sent by a later save either, and the user is told only once.
    const again = await open(onServer);
    expect(again.record.loanerBankRequest?.productSystemIds).toBe(isSent ? '401||402' : undefined);
    changeCase(again, { notes: 'Thanks' });
    expect((await saveCase(again)).notice).toBeUndefined();
    expect(Boolean(onServer.loanerBankRequest)).toBe(isSent);
  },
);

test('refuses a request without shipping details after the office has assigned the kits', async () => {
  const [openCase, onServer] = await begin(false);
  Object.assign(openCase.record.loanerBankRequest ?? {}, { shippingMethodId: '' });
  work('offLine');
  await saveCase(openCase);
  work('onLine');
  await sendMarked();
  assignKits(onServer);
  const again = await download(onServer);
  expect(again.record).toMatchObject({
    caseStatusID: 2,
    loanerBankRequest: { productSystemIds: '401||402' },
  });
  expect(lacksShipping(again)).toBe(false);
  changeCase(again, { notes: 'Thanks' });
  expect((await saveCase(again)).notice?.text).toContain(`${refused}${requestName}: ${primary}, ${revision}`);
  expect(onServer.loanerBankRequest).toBeUndefined();
  expect((await open(onServer)).record.loanerBankRequest).toBeUndefined();
});

test('refuses both a new system and its request after the office has assigned the kits', async () => {
  const [openCase, onServer] = await begin(false);
  const added = { id: 403, name: 'Partial', categoryId: 301, categoryName: 'Knee', quantity: 1 };
  changeCase(openCase, {
    productSystems: [...openCase.record.productSystems, added],
    loanerBankRequest: { ...openCase.record.loanerBankRequest, productSystemIds: '403' },
  });
  assignKits(onServer);
  const { notice } = await saveCase(openCase);
  expect(notice?.text).toMatch(new RegExp(`${refused}Partial: 1\n${requestName}: .+`));
  expect(onServer.loanerBankRequest).toBeUndefined();
});

test('does not report the refused request if the user cancels the case', async () => {
  const [openCase, onServer] = await begin(false);
  cancel(openCase);
  assignKits(onServer);
  expect((await saveCase(openCase)).notice?.text).not.toContain(requestName);
  expect(onServer).toMatchObject({ statusId: 9, loanerBankRequest: undefined });
});

test.each<[string, (onServer: SurgicalCase) => unknown]>([
  ['assigned the kits', assignKits],
  ['removed a system from the case', (onServer) => Object.assign(onServer, { systems: [knee(402)] })],
])('recognises a request whose answer was lost, even if the office has %s', async (_, change) => {
  const [openCase, onServer] = await begin(false);
  await company.dev('reply', { service: 'addLoanerBankRequest', drop: 'after' });
  expect(await saveCase(openCase)).toMatchObject({ result: 'notSent' });
  change(onServer);
  const { result, notice } = await saveCase(openCase);
  expect([result, notice?.text ?? '']).toEqual(['sent', expect.not.stringContaining(requestName)]);
  expect(onServer.loanerBankRequest?.productSystemIds).toEqual([401, 402]);
  expect((await open(onServer)).record.loanerBankRequest?.id).toBeTruthy();
});
