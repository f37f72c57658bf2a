/** What every choice leaves of the needs of a case: on the screen, and on the server once it is saved. */
import dayjs from 'dayjs';
import { expect, test } from 'vitest';
import { chooseHospital, choosePhysician, chooseProcedure } from '../../src/bl/case/caseChoices.ts';
import { beginCase, type Model } from '../../src/bl/case/newCase.ts';
import { changeCase, currentCase, type OpenCase } from '../../src/bl/case/openCase.ts';
import { chooseCard } from '../../src/bl/case/preferenceCards.ts';
import { removeSystem, setSystemQuantity } from '../../src/bl/case/productSystems.ts';
import { saveCase } from '../../src/bl/case/saveCase.ts';
import { hospital, procedure } from '../../src/bl/lists/referenceLookUps.ts';
import { executeNonQuery } from '../../src/database/commands.ts';
import { type PreferenceCard, physiciansPreference } from '../../src/database/lists/physiciansPreference.ts';
import { company, me, open, startAnew } from './nextDevice.ts';

startAnew();

const [quist, lee] = [
  { id: 3001, name: 'Dr. Quist' },
  { id: 3002, name: 'Dr. Lee' },
];
const [knee, hip] = [501, 503];
const picked = { id: 77, name: 'Partial' };
const category = { id: 301, name: 'Knee' };
const primary = { id: 401, name: 'Primary' };

async function fillCards(): Promise<void> {
  await executeNonQuery('customer', 'DELETE FROM physiciansPreference');
  const card = (id: number, physicianPreferenceId: number, systems: string, inventoryItems = '') =>
    physiciansPreference.savePhysician(me, {
      ...{ id, physicianPreferenceId, productSystemId: systems, inventoryItems, procedureId: knee },
      ...{
        fullName: '',
        crossPhysicianId: '',
        branchId: '',
        hospitalId: 0,
        note: '',
        preferenceName: 'Card',
      },
    } satisfies PreferenceCard);
  await card(quist.id, 0, '401||2||301', '10001||1');
  await card(quist.id, picked.id, '403||1||301');
  await card(lee.id, 0, '402||1||301');
}

async function atHospital(openCase: OpenCase, index: number): Promise<void> {
  const all = await hospital.getHospitals(me);
  const ofBranch = all.filter(({ branchId }) => branchId === all[0]?.branchId);
  await chooseHospital(openCase, ofBranch[index] as (typeof all)[number]);
}

async function forProcedure(openCase: OpenCase, id: number): Promise<void> {
  const all = await procedure.selectProcedureBySalesRepAndBranchId(me, openCase.branch.id);
  await chooseProcedure(openCase, all.find((one) => one.id === id) as (typeof all)[number]);
}

async function begin(model?: Model): Promise<OpenCase> {
  await beginCase('loaner', 'list', model);
  const begun = currentCase.get() as OpenCase;
  const surgeryDate = dayjs().add(1, 'month').format('YYYY-MM-DD');
  changeCase(begun, { surgeryDate, surgeryTime: '08:00' });
  return begun;
}

const ways = {
  followed: () => undefined,
  picked: (openCase: OpenCase) => chooseCard(openCase, picked),
  changed: (openCase: OpenCase) => setSystemQuantity(openCase, category, primary, 3),
  emptied(openCase: OpenCase) {
    removeSystem(openCase, category, primary);
    changeCase(openCase, { requestedItems: [] });
  },
};

async function beginWith(kind: string, way: string): Promise<OpenCase> {
  const first = await begin();
  await atHospital(first, 0);
  await choosePhysician(first, quist);
  await forProcedure(first, knee);
  if (way === 'none') {
    // As the next case begins, for which nobody has chosen anything yet.
    const next = await begin({ like: first, isCopy: false });
    if (kind === 'new') return next;
    await saveCase(next);
    const stored = await open(next);
    return kind === 'stored' ? stored : begin({ like: stored, isCopy: true });
  }
  await ways[way as keyof typeof ways](first);
  if (kind === 'new') return first;
  await saveCase(first);
  const stored = await open(first);
  return kind === 'stored' ? stored : begin({ like: stored, isCopy: true });
}

const choices: readonly ((openCase: OpenCase) => Promise<void>)[] = [
  (openCase) => choosePhysician(openCase, lee),
  (openCase) => forProcedure(openCase, hip),
  (openCase) => atHospital(openCase, 1),
  async (openCase) => {
    await choosePhysician(openCase, quist);
    await forProcedure(openCase, knee);
    await atHospital(openCase, 0);
  },
];

const list = (needs: readonly (readonly [id: unknown, quantity: number])[], card: unknown) =>
  [...needs.map((need) => need.join('\u00D7')), ...(Number(card) ? ['card'] : [])].join(' ') || 'nothing';

const onScreen = ({ record }: OpenCase) =>
  list(
    [
      ...record.productSystems.map(({ id, quantity }) => [id, quantity] as const),
      ...record.requestedItems.map(({ inventoryItemId, qty }) => [inventoryItemId, qty] as const),
    ],
    record.preference.id,
  );

function onServer({ id }: OpenCase): string {
  const found = company.company.sample.cases.get(id);
  if (!found) throw new Error(`The server has no case ${id}.`);
  return list(
    [
      ...found.systems.map(({ productSystemId, quantity }) => [productSystemId, quantity] as const),
      ...found.requestedItems.map(({ item, quantity }) => [item.id, quantity] as const),
    ],
    found.preferenceCardId,
  );
}

// Dr. Quist's usual card for a knee brings 401×2 and the item 10001, Dr. Lee's 402. Nobody has one for a hip.
test.each([
  // case, needs, then what is left after: another surgeon, another procedure, another hospital, the same again
  ['new', 'followed', '402×1', 'nothing', '401×2 10001×1', '401×2 10001×1'],
  ['new', 'picked', '402×1', 'nothing', '403×1 card', '403×1 card'],
  ['new', 'changed', '402×1', 'nothing', '401×3 10001×1', '401×3 10001×1'],
  ['new', 'emptied', '402×1', 'nothing', 'nothing', 'nothing'],
  ['new', 'none', '402×1', 'nothing', '401×2 10001×1', '401×2 10001×1'],
  ['copy', 'followed', '402×1', 'nothing', '401×2 10001×1', '401×2 10001×1'],
  ['copy', 'picked', '402×1', 'nothing', '403×1 card', '403×1 card'],
  ['copy', 'changed', '402×1', 'nothing', '401×3 10001×1', '401×3 10001×1'],
  ['copy', 'none', '402×1', 'nothing', '401×2 10001×1', '401×2 10001×1'],
  ['stored', 'followed', '401×2 10001×1', 'nothing', '401×2 10001×1', '401×2 10001×1'],
  ['stored', 'picked', '403×1', 'nothing', '403×1 card', '403×1 card'],
  ['stored', 'changed', '401×3 10001×1', 'nothing', '401×3 10001×1', '401×3 10001×1'],
  ['stored', 'none', 'nothing', 'nothing', 'nothing', 'nothing'],
])('%s case, needs %s', async (kind, way, ...left) => {
  await fillCards();
  for (const [index, choose] of choices.entries()) {
    const openCase = await beginWith(kind, way);
    await choose(openCase);
    const shown = onScreen(openCase);
    await saveCase(openCase);
    expect([index, shown, onServer(openCase)]).toEqual([index, left[index], left[index]]);
  }
});
