import dayjs from 'dayjs';
import { beforeEach, expect, test, vi } from 'vitest';
import { interruptedVisit } from '../../src/bl/case/interruptedVisit.ts';
import {
  canCheckKits,
  checkKitsATPService,
  getAdjustedSurgeryDateTime,
} from '../../src/bl/case/kitAvailability.ts';
import { lockedFields } from '../../src/bl/case/lockedFields.ts';
import { beginCase } from '../../src/bl/case/newCase.ts';
import {
  type CaseRecord,
  changeCase,
  currentCase,
  isNewCase,
  type OpenCase,
} from '../../src/bl/case/openCase.ts';
import { readCase } from '../../src/bl/case/openStoredCase.ts';
import { clearProductSystem } from '../../src/bl/case/productSystems.ts';
import { chooseRegistryPhysician } from '../../src/bl/case/registryPhysician.ts';
import { revertCase } from '../../src/bl/case/revertCase.ts';
import { saveCase } from '../../src/bl/case/saveCase.ts';
import { customerSettings } from '../../src/bl/settings/customerSettings.ts';
import { loadingCaseFromTheServer } from '../../src/bl/sync/caseSync.ts';
import { uploadMarkedCases } from '../../src/bl/sync/uploadMarkedCases.ts';
import { executeNonQuery, executeReader } from '../../src/database/commands.ts';
import { countRows } from '../../src/database/countRows.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { defaultPreferences, setUp } from '../../src/database/session/setUp.ts';
import { searchRegistry } from '../../src/synchronization/lists/physicianRegistry.ts';
import { referenceDownloads } from '../../src/synchronization/lists/referenceDownloads.ts';
import { company, me, startEmpty } from './emptyDevice.ts';
import { sampleCase } from './openCaseSample.ts';

vi.mock(import('../../src/core/dialogs.ts'), () => ({ showError: vi.fn(async () => true) }));
/** The app's clock. The app waits two minutes for an upload without an answer. */
const clock = { time: 0 };
const passTwoMinutes = () => {
  clock.time += 120_000;
};
vi.mock(import('../../src/core/uptime.ts'), () => ({ uptime: () => clock.time }));
// The cases of the next test can have the same ids.
beforeEach(passTwoMinutes);

startEmpty();

const tomorrow = dayjs().add(1, 'day').format('YYYY-MM-DD');
const system = (id: number, quantity: number) => ({
  id,
  name: `System ${id}`,
  categoryId: 301,
  categoryName: 'Knees',
  quantity,
});

async function begin(record: Partial<CaseRecord> = {}): Promise<OpenCase> {
  const { sample } = company.company;
  const [hospital, physician] = [sample.hospitals[0], sample.physicians[0]];
  await beginCase('loaner', 'list');
  const openCase = currentCase.get() as OpenCase;
  openCase.branch = { id: hospital?.branchId ?? 0, name: '' };
  changeCase(openCase, {
    surgeryDate: tomorrow,
    surgeryTime: '07:30',
    hospital: { id: hospital?.id ?? 0, name: 'Hospital' },
    physician: { id: physician?.id ?? 0, name: 'Physician' },
    procedure: { id: 501, name: 'Total Knee' },
    productSystems: [system(401, 1), system(403, 2)],
    ...record,
  });
  return openCase;
}

const local = () =>
  executeReader(
    'customer',
    `SELECT h.id, h.noSave, f.isConfirmed FROM caseHeaders h JOIN caseDetailFull f ON f.id = h.id`,
  );

test('leaves a new case out of all lists after a kit check, and posts the case at the next save', async () => {
  const openCase = await begin();
  expect(await saveCase(openCase, 'check')).toMatchObject({ result: 'sent' });
  const { id } = openCase;
  expect(id).toBeGreaterThan(2000);
  expect([isNewCase(openCase), openCase.isUnsaved]).toEqual([true, true]);
  expect(await local()).toEqual([{ id, noSave: '', isConfirmed: 0 }]);
  expect(company.company.sample.cases.get(id)?.isConfirmed).toBe(false);
  // A download compares this number with the number of cases that the server lists.
  expect(await countRows('caseHeaders', me)).toBe(0);

  // The server leaves a case out of all lists until the case is posted.
  await company.dev('dropCase', { caseId: id });
  // If the device is full, the save fails, and the case is still a new case.
  await executeNonQuery(
    'customer',
    "CREATE TRIGGER fullDevice BEFORE UPDATE ON caseHeaders BEGIN SELECT raise(ABORT, 'full'); END",
  );
  await expect(saveCase(openCase)).rejects.toMatchObject({ number: 1078 });
  await executeNonQuery('customer', 'DROP TRIGGER fullDevice');
  expect(isNewCase(openCase)).toBe(true);

  // A save off line makes the case an ordinary unsent case.
  setUp.set({ ...defaultPreferences, appMode: 'offLine' });
  await saveCase(openCase);
  expect(await local()).toEqual([{ id, noSave: '*', isConfirmed: 1 }]);
  setUp.set({ ...defaultPreferences, appMode: 'onLine' });
  expect(await saveCase(openCase)).toMatchObject({ result: 'sent' });
  expect(openCase).toMatchObject({ id, isConfirmed: true, isUnsaved: false });
  expect(company.company.sample.cases.get(id)?.isConfirmed).toBe(true);
});

test('sends the loaner bank request and the note once, with the first save instead of the kit check', async () => {
  const loanerBankRequest = {
    productSystemIds: '401',
    shipToAddressId: 11,
    shippingMethodId: 91,
    attention: 'Ruth',
    arriveByDate: '2030||01||02||00||00',
  };
  const openCase = await begin({ loanerBankRequest, notes: 'Left' });
  const onServer = () => company.company.sample.cases.get(openCase.id);
  const asked = () => onServer()?.loanerBankRequest;
  const notes = () => onServer()?.notes.map(({ text }) => text);
  await saveCase(openCase, 'check');
  expect([asked(), notes(), openCase.record.notes]).toEqual([undefined, [], 'Left']);
  expect((await readCase(openCase.id))?.record.notes).toBe('Left');
  changeCase(openCase, { notes: 'Right' });
  await saveCase(openCase);
  expect([notes(), openCase.record.notes]).toEqual([['Right'], '']);
  const id = asked()?.id;
  expect(openCase.record.loanerBankRequest?.id).toBe(id);
  expect(id).toBeGreaterThan(0);

  changeCase(openCase, { ...clearProductSystem(openCase.record), notes: 'Call me' });
  await saveCase(openCase);
  expect(await executeReader('customer', 'SELECT id, attention FROM loanerBankRequest')).toEqual([
    { id, attention: 'Ruth' },
  ]);
  const requests = await company.requests();
  expect(requests.filter(({ service }) => service === 'addLoanerBankRequest')).toHaveLength(1);
});

test('a sync does not post a case after a failed kit check, and the case is deleted if the user drops it', async () => {
  const openCase = await begin();
  const { size } = company.company.sample.cases;
  await company.dev('reply', { service: 'updateCaseHeaderNewV2', drop: 'before' });
  expect(await saveCase(openCase, 'check')).toMatchObject({ result: 'notSent' });
  expect(isNewCase(openCase)).toBe(true);
  currentCase.close();
  await interruptedVisit.signIn(currentSession.select());
  await uploadMarkedCases(currentSession.select());
  expect(company.company.sample.cases.size).toBe(size);
  await interruptedVisit.resume(() => true);
  const resumed = currentCase.get() as OpenCase;
  expect([isNewCase(resumed), resumed.record.surgeryTime]).toEqual([true, '07:30']);
  await revertCase(resumed);
  expect(await local()).toEqual([]);
});

const today = dayjs().format('YYYY-MM-DD');

interface Interrupted {
  readonly day?: string;
  /** What the user does after the first kit check. */
  readonly next?: 'checks again without an answer' | 'deletes the note';
  /** True if the server deletes the case before the next sign-in. */
  readonly isDeleted?: boolean;
  /** The mode after the sync that follows the sign-in. */
  readonly appMode?: 'onLine' | 'offLine';
  readonly notes?: readonly string[];
}

test.each<[string, Interrupted]>([
  ['with its note', {}],
  [
    'with its note, if the surgery is today and the network is lost again',
    { day: today, appMode: 'offLine' },
  ],
  ['with its note, if the last kit check got no answer', { next: 'checks again without an answer' }],
  ['with its note, if the server has deleted the case since', { isDeleted: true }],
  ['without a note that the user has deleted', { next: 'deletes the note', notes: [] }],
])(
  'if the phone closes the app after a kit check, the user can continue the new case %s',
  async (_, { day = tomorrow, next, isDeleted, appMode = 'onLine', notes = ['Latex allergy'] }) => {
    const openCase = await begin({ surgeryDate: day, surgeryTime: '23:59', notes: 'Latex allergy' });
    await saveCase(openCase, 'check');
    if (next === 'deletes the note') changeCase(openCase, { notes: '' });
    if (next === 'checks again without an answer') {
      await company.dev('reply', { service: 'updateCaseHeaderNewV2', drop: 'before' });
      await saveCase(openCase, 'check');
    }
    currentCase.close();
    if (isDeleted) company.company.sample.cases.delete(openCase.id);
    passTwoMinutes();
    await interruptedVisit.signIn(currentSession.select());
    await loadingCaseFromTheServer('refresh');
    setUp.set({ ...defaultPreferences, appMode });
    await interruptedVisit.resume(() => true);
    setUp.set({ ...defaultPreferences, appMode: 'onLine' });
    const resumed = currentCase.get() as OpenCase;
    expect(isNewCase(resumed)).toBe(true);
    expect(lockedFields(resumed).has('surgeryDate')).toBe(false);
    expect(await saveCase(resumed)).toMatchObject({ result: 'sent' });
    expect(company.company.sample.cases.get(resumed.id)?.notes.map(({ text }) => text)).toEqual(notes);
  },
);

test('does not post a case while an earlier kit check can still reach the server and hide the case', async () => {
  const openCase = await begin();
  await saveCase(openCase, 'check');
  await company.dev('reply', { service: 'updateCaseHeaderNewV2', drop: 'before' });
  expect(await saveCase(openCase, 'check')).toMatchObject({ result: 'notSent' });
  expect(await saveCase(openCase, 'check')).toMatchObject({ result: 'sent' });
  expect(await saveCase(openCase)).toMatchObject({ result: 'notSent' });
  passTwoMinutes();
  expect(await saveCase(openCase)).toMatchObject({ result: 'sent' });
  expect(company.company.sample.cases.get(openCase.id)?.isConfirmed).toBe(true);
});

test('does not post a case if the app was closed during a kit check that can still reach the server', async () => {
  const openCase = await begin();
  await saveCase(openCase, 'check');
  await saveCase(openCase, 'check');
  // The device has not stored the answer to the second check.
  const sent = JSON.stringify({ notes: '', isForCheck: true });
  await executeNonQuery('customer', 'UPDATE caseDetailFull SET noSave = ?', [sent]);
  expect(await saveCase(openCase)).toMatchObject({ result: 'notSent' });
  passTwoMinutes();
  expect(await saveCase(openCase)).toMatchObject({ result: 'sent' });
});

test('returns the product systems with too few kits, and another time that the server proposes', async () => {
  const openCase = await begin();
  await referenceDownloads.productSystems('north', me, currentSession.select().sessionId);
  await saveCase(openCase, 'check');
  expect(await checkKitsATPService(openCase)).toEqual([
    { name: 'Orrin Partial Knee', requested: 2, available: 0 },
  ]);
  const body = [12, 12, 12, 14, 15].map((productSystemId, index) => ({
    productSystemId,
    promised: index % 2,
  }));
  await company.dev('reply', { service: 'checkKitsATPService', body });
  expect(await checkKitsATPService(openCase)).toEqual([
    { name: '15', requested: 1, available: 0 },
    { name: '12', requested: 3, available: 1 },
  ]);

  const { record } = openCase;
  const proposed = await getAdjustedSurgeryDateTime(openCase, record);
  expect(proposed?.surgeryTime).toBe('07:30');
  expect((proposed?.surgeryDate ?? '') > tomorrow).toBe(true);
  await company.dev('reply', { service: 'getAdjustedSurgeryDateTime', body: 'false' });
  expect(await getAdjustedSurgeryDateTime(openCase, record)).toBeUndefined();
  await company.dev('reply', { service: 'getAdjustedSurgeryDateTime', body: 'soon' });
  await expect(getAdjustedSurgeryDateTime(openCase, record)).rejects.toThrow('soon');
});

test.each<[string, Partial<CaseRecord>, Partial<OpenCase>, boolean]>([
  ['offers the kit check for a new loaner case with product systems', {}, {}, true],
  ['does not offer the kit check without product systems', { productSystems: [] }, {}, false],
  ['does not offer the kit check without a time of the surgery', { surgeryTime: '' }, {}, false],
  ['does not offer the kit check after the surgery', { surgeryDate: '2020-01-01' }, {}, false],
  ['does not offer the kit check if kits are already assigned', { caseStatusID: 2 }, {}, false],
  [
    'does not offer the kit check if the procedure does not allow it',
    {},
    { isMobileAvailabilityCheckAllowed: false },
    false,
  ],
  [
    'does not offer the kit check if the company has switched it off',
    {},
    { settings: { ...customerSettings(), availabilityCheckEnabled: 0 } },
    false,
  ],
])('%s', (_, record, values, isOffered) => {
  const whole = { surgeryDate: tomorrow, productSystems: [system(401, 1)], ...record };
  expect(canCheckKits(sampleCase(whole, { isMobileAvailabilityCheckAllowed: true, ...values }))).toBe(
    isOffered,
  );
});

const nobody = { number: '', first_name: '', last_name: '', city: '', state: '' };

test('searches the public registry through the server, and ignores physicians without a full name', async () => {
  const found = await searchRegistry({ ...nobody, last_name: ' Lee ' });
  expect(found?.map(({ fullName }) => fullName)).toEqual(['Lee, Ann', 'Lee, Wren', 'Leeuwenhoek, Anneliese']);
  const [request] = await company.requests();
  expect(request?.parameters).toEqual({
    path: '?number=&first_name=&last_name=Lee&city=&state=&limit=200&address_purpose=&version=2.1',
  });
  const results = [
    { number: 1, basic: { first_name: 'A' } },
    { number: 2, basic: { first_name: 'A', last_name: 'B' } },
  ];
  const reply = (body: unknown) => company.dev('reply', { service: 'getNPIData', body });
  await reply(JSON.stringify({ results }));
  expect(await searchRegistry(nobody)).toEqual([{ number: '2', fullName: 'B, A', field: '' }]);
  await reply(JSON.stringify({ errors: [] }));
  expect(await searchRegistry(nobody)).toBeUndefined();
  await reply({ faultstring: 'Out of order' });
  await expect(searchRegistry(nobody)).rejects.toThrow();
});

test('uses the same id from the server for a physician from the registry in all cases', async () => {
  const openCase = await begin();
  const [lee] = (await searchRegistry({ ...nobody, first_name: 'Wren' })) ?? [];
  if (!lee) throw new Error('The registry has nobody.');
  await chooseRegistryPhysician(openCase, lee);
  expect(openCase.record.physician).toEqual({ id: lee.number, name: 'Lee, Wren' });
  await (await saveCase(openCase)).refresh;
  const { id } = openCase.record.physician;
  expect(id).not.toBe(lee.number);
  await beginCase('loaner', 'list', { like: openCase, isCopy: false });
  const next = currentCase.get() as OpenCase;
  changeCase(next, { surgeryDate: tomorrow, surgeryTime: '10:00' });
  await (await saveCase(next)).refresh;
  expect(next.record.physician.id).toBe(id);
  const { physicians } = company.company.sample;
  expect(physicians.filter(({ nationalProviderId }) => nationalProviderId === lee.number)).toHaveLength(1);

  const again = await begin();
  await expect(chooseRegistryPhysician(again, lee)).rejects.toThrow('2046');
  expect(again.record.physician).toEqual({ id, name: 'Lee, Wren' });
});
