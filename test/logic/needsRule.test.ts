/**
 * Tests what a case requests, on the page and on the server, after the user has chosen another physician, procedure or
 * hospital.
 */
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
  'the usual card': () => undefined,
  'another card': (openCase: OpenCase) => chooseCard(openCase, picked),
  'a changed quantity': (openCase: OpenCase) => setSystemQuantity(openCase, category, primary, 3),
  'all systems removed'(openCase: OpenCase) {
    removeSystem(openCase, category, primary);
    changeCase(openCase, { requestedItems: [] });
  },
};

async function beginWith(kind: string, way: string): Promise<OpenCase> {
  const first = await begin();
  await atHospital(first, 0);
  await choosePhysician(first, quist);
  await forProcedure(first, knee);
  if (way === 'nothing requested yet') {
    // The next case has the same hospital, physician and procedure, but requests nothing.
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

// For a knee, Dr. Quist's usual card requests 401×2 and 10001×1, and Dr. Lee's card requests 402×1. For a hip, there is
// no card.
test.each([
  // The last four columns: the requests after the choice of another physician, another procedure, another hospital, and
  // the first ones again.
  ['new', 'the usual card', '402×1', 'nothing', '401×2 10001×1', '401×2 10001×1'],
  ['new', 'another card', '402×1', 'nothing', '403×1 card', '403×1 card'],
  ['new', 'a changed quantity', '402×1', 'nothing', '401×3 10001×1', '401×3 10001×1'],
  ['new', 'all systems removed', '402×1', 'nothing', 'nothing', 'nothing'],
  ['new', 'nothing requested yet', '402×1', 'nothing', '401×2 10001×1', '401×2 10001×1'],
  ['copied', 'the usual card', '402×1', 'nothing', '401×2 10001×1', '401×2 10001×1'],
  ['copied', 'another card', '402×1', 'nothing', '403×1 card', '403×1 card'],
  ['copied', 'a changed quantity', '402×1', 'nothing', '401×3 10001×1', '401×3 10001×1'],
  ['copied', 'nothing requested yet', '402×1', 'nothing', '401×2 10001×1', '401×2 10001×1'],
  ['stored', 'the usual card', '401×2 10001×1', 'nothing', '401×2 10001×1', '401×2 10001×1'],
  ['stored', 'another card', '403×1', 'nothing', '403×1 card', '403×1 card'],
  ['stored', 'a changed quantity', '401×3 10001×1', 'nothing', '401×3 10001×1', '401×3 10001×1'],
  ['stored', 'nothing requested yet', 'nothing', 'nothing', 'nothing', 'nothing'],
])(
  'requests the right systems and items after each choice in a %s case with %s',
  async (kind, way, ...left) => {
    await fillCards();
    for (const [index, choose] of choices.entries()) {
      const openCase = await beginWith(kind, way);
      await choose(openCase);
      const shown = onScreen(openCase);
      await saveCase(openCase);
      expect([index, shown, onServer(openCase)]).toEqual([index, left[index], left[index]]);
    }
  },
);
