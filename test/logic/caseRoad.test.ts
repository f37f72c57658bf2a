/**
 * Follows each entry in a case into the tables, to the server, and to the user's next device. The tests name no columns
 * or fields of requests, so they also fail if a new field was forgotten somewhere.
 */
import { expect, test } from 'vitest';
import type { CatalogItem as SampleItem } from '../../devserver/data/catalog.ts';
import {
  chooseCoverageRep,
  chooseHospital,
  choosePhysician,
  chooseProcedure,
  chooseSalesRep,
} from '../../src/bl/case/caseChoices.ts';
import { readNotesHistory } from '../../src/bl/case/notesHistory.ts';
import { type CaseRecord, changeCase, type Named, type OpenCase } from '../../src/bl/case/openCase.ts';
import { addSystem, readCategories, readSystems, systemsOf } from '../../src/bl/case/productSystems.ts';
import { addItem } from '../../src/bl/case/requestedItems.ts';
import { saveCase } from '../../src/bl/case/saveCase.ts';
import { coverageRep, hospital, physician, procedure } from '../../src/bl/lists/referenceLookUps.ts';
import { isSameId } from '../../src/core/id.ts';
import type { CatalogItem } from '../../src/database/lists/inventoryItem.ts';
import { salesReps } from '../../src/database/lists/salesReps.ts';
import {
  company,
  download,
  findCase,
  me,
  open,
  sendMarked,
  startAnew,
  takeNextDevice,
  work,
} from './nextDevice.ts';

startAnew();

/** Returns an entry with another id. */
const other = <One extends { readonly id: unknown }>(
  all: readonly One[],
  { id }: { readonly id: unknown },
): One => {
  const found = all.find((one) => String(one.id) !== String(id));
  if (!found) throw new Error('There is nothing else to choose.');
  return found;
};

type Entry = (openCase: OpenCase) => unknown;
const typed =
  (values: Partial<CaseRecord>): Entry =>
  (openCase) =>
    changeCase(openCase, values);

async function enterPhysician(openCase: OpenCase): Promise<void> {
  const { salesRep, physician: present } = openCase.record;
  const people = await physician.selectPhysicianBySalesRepAndBranchId(salesRep.id, openCase.branch.id);
  const all = people.map(({ id, fullName }) => ({ id, name: fullName }));
  await choosePhysician(openCase, other(all, present));
}

async function enterProcedure(openCase: OpenCase): Promise<void> {
  const { salesRep, procedure: present } = openCase.record;
  const all = await procedure.selectProcedureBySalesRepAndBranchId(salesRep.id, openCase.branch.id);
  await chooseProcedure(openCase, other(all, present));
}

/** Chooses a hospital of another branch, which clears the physician and the procedure. */
async function enterHospital(openCase: OpenCase): Promise<void> {
  const all = await hospital.getHospitals(openCase.record.salesRep.id);
  const found = all.find(({ branchId }) => branchId !== openCase.branch.id);
  if (found) await chooseHospital(openCase, found);
  await enterPhysician(openCase);
  await enterProcedure(openCase);
}

const shipment = {
  shipToAddressId: 11,
  shippingMethodId: 91,
  attention: 'Ann',
  arriveByDate: '2031||05||01||00||00',
};

/** How the user changes each field of a case. Undefined for untested fields. */
const entries: { readonly [Field in keyof CaseRecord]: Entry | undefined } = {
  caseStatusID: typed({ caseStatusID: 9 }),
  caseCanceledCode: typed({ caseStatusID: 9, caseCanceledCode: 5 }),
  survey: undefined,
  totalPrice: undefined,
  surgeryDate: typed({ surgeryDate: '2031-05-06' }),
  surgeryTime: typed({ surgeryTime: '16:05' }),
  async salesRep(openCase) {
    const reps = await salesReps.selectSalesRepCaseCreate(me);
    const all = reps.map(({ salesRepID, salesRepName }) => ({ id: salesRepID, name: salesRepName }));
    await chooseSalesRep(openCase, other(all, openCase.record.salesRep));
    await enterHospital(openCase);
  },
  async coverageRep(openCase) {
    const reps = await coverageRep.getCoverageReps1(me, openCase.branch.id);
    const all = reps.map(({ coverageRepId, coverageRepName }) => ({
      id: coverageRepId,
      name: coverageRepName,
    }));
    chooseCoverageRep(openCase, other(all, openCase.record.coverageRep));
  },
  hospital: enterHospital,
  physician: enterPhysician,
  procedure: enterProcedure,
  async productSystems(openCase) {
    const [category] = await readCategories(openCase);
    if (!category) throw new Error('The procedure has no categories.');
    const all = await readSystems(openCase, category);
    const isChosen = ({ id }: Named) => systemsOf(openCase, category.id).some((one) => isSameId(one.id, id));
    const system = all.find((one) => !isChosen(one));
    if (system) addSystem(openCase, category, system);
  },
  requestedItems(openCase) {
    const { companyId, ...item } = company.company.sample.catalog.at(-1) as SampleItem;
    addItem(openCase, { ...item, businessUnitId: companyId } as object as CatalogItem);
  },
  preference: typed({ preference: { id: '55', name: '' } }),
  createPreference: undefined,
  newPreferenceName: undefined,
  caseIdentifier: typed({ caseIdentifier: { id: 'P-1', age: '44', genderKey: 'F' } }),
  isRevisionSurgery: (openCase) =>
    changeCase(openCase, {
      isRevisionSurgery: !openCase.record.isRevisionSurgery,
      manufRevised: { id: null, name: '' },
    }),
  manufRevised: typed({ isRevisionSurgery: true, manufRevised: { id: 2, name: '' } }),
  manufacturerCaseId: typed({ manufacturerCaseId: 'M-1' }),
  po: typed({ po: 'PO-9' }),
  notes: typed({ notes: 'Bring\nthe long stems' }),
  freight: typed({ freight: 7.5 }),
  loanerBankRequest(openCase) {
    const productSystemIds = openCase.record.productSystems.map(({ id }) => id).join('||');
    changeCase(openCase, { loanerBankRequest: { ...shipment, productSystemIds } });
  },
  shippingInstructions: typed({ shippingInstructions: shipment }),
};

/**
 * Converts all values to texts, and empty values to "none", because the tables and the server store them in different
 * ways.
 */
const plain = (record: object) =>
  JSON.parse(
    JSON.stringify(record, (_, value) => {
      if (value && typeof value === 'object' && 'name' in value && !Number(value.id)) return 'none';
      return typeof value === 'object' && value ? value : String(value || 'none');
    }),
  );

test.each(Object.entries(entries).filter(([, entry]) => entry))(
  'stores a change of %s, sends it, and shows it on the next device as it was entered',
  async (field, enter) => {
    const onServer = findCase((one) => one.statusId === 1 && !one.loanerBankRequest);
    const openCase = await download(onServer);
    const before = openCase.record;
    await enter?.(openCase);
    const { record: entered, branch } = openCase;
    const of = (record: CaseRecord) => plain({ is: record[field as keyof CaseRecord] });
    expect(of(entered)).not.toEqual(of(before));

    work('offLine');
    await saveCase(openCase);
    const stored = await open(openCase);
    expect(plain(stored)).toMatchObject(plain({ record: entered, branch }));
    work('onLine');
    expect(await sendMarked()).toBeUndefined();
    const { notes, caseCanceledCode } = entered;
    expect(plain(onServer)).toMatchObject(plain({ cancelTypeId: caseCanceledCode }));
    // A later save must not undo the change.
    const again = await open(openCase);
    changeCase(again, { notes: 'Another' });
    await saveCase(again);

    await takeNextDevice();
    // The server returns no reason of a cancellation, and returns the new note only in the list of all notes.
    const record = { ...entered, notes: '', caseCanceledCode: '' };
    const next = await download(onServer);
    expect(plain(next)).toMatchObject(plain({ record, branch }));
    const texts = (await readNotesHistory(next)).map(({ text }) => text);
    expect(texts).toEqual(expect.arrayContaining(notes ? [notes, 'Another'] : ['Another']));
  },
);
