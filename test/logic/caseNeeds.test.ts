/*
 * Checks how the choices made for a case (physician, procedure, representative, hospital,
 * preference card) change its product systems, requested items, notes and loaner bank request.
 * Before each test the tables are emptied and refilled with a few rows for user 7, and the session
 * is set to that user. A test then builds a case with opened(), which also makes it the current
 * case, stores cards with savePhysician() where it needs them, and calls the choice. Results are
 * read back from the same case object, which the choices change in place, and from the messages
 * that a shared spy collects. That spy keeps its calls from test to test, so a test that compares
 * the whole list of messages has to clear it first.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import {
  chooseHospital,
  choosePhysician,
  chooseProcedure,
  chooseSalesRep,
} from '../../src/bl/case/caseChoices.ts';
import { dropSystem, lacksShipping, loanerBankSystems } from '../../src/bl/case/loanerBank.ts';
import { validatePreferenceName } from '../../src/bl/case/newPreferenceCard.ts';
import {
  type CaseRecord,
  changeCase,
  currentCase,
  noChoice,
  type OpenCase,
} from '../../src/bl/case/openCase.ts';
import { readCase } from '../../src/bl/case/openStoredCase.ts';
import { chooseCard, listCards } from '../../src/bl/case/preferenceCards.ts';
import {
  addSystem,
  readCategories,
  removeSystem,
  setSystemQuantity,
} from '../../src/bl/case/productSystems.ts';
import { addItem, setItemQuantity } from '../../src/bl/case/requestedItems.ts';
import type { ProcedureChoice } from '../../src/bl/lists/referenceLookUps.ts';
import { onScreen } from '../../src/bl/onScreen.ts';
import { executeNonQuery } from '../../src/database/commands.ts';
import type { Hospital } from '../../src/database/lists/hospitals.ts';
import type { CatalogItem } from '../../src/database/lists/inventoryItem.ts';
import { type PreferenceCard, physiciansPreference } from '../../src/database/lists/physiciansPreference.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { defaultPreferences, setUp } from '../../src/database/session/setUp.ts';
import { addCase, emptyTables } from './caseSample.ts';
import { sampleCase } from './openCaseSample.ts';

/**
 * Builds a card for physician 4 and procedure 5 that names no hospital and requests nothing. With
 * physicianPreferenceId 0 it is the usual card of that physician and procedure; tests that need a
 * named card to choose from pass another id, such as 901.
 */
const card = (values: Partial<PreferenceCard>): PreferenceCard => ({
  fullName: 'Dr. Quist',
  id: 4,
  crossPhysicianId: '',
  procedureId: 5,
  hospitalId: 0,
  note: '',
  productSystemId: '',
  inventoryItems: '',
  branchId: '',
  preferenceName: 'Usual',
  physicianPreferenceId: 0,
  ...values,
});

// Order matters: the tables are emptied before the new rows go in, and the user of the session
// must match the userId in those rows.
beforeEach(async () => {
  await emptyTables();
  currentSession.save({ ...currentSession.select(), customer: 'north', userId: 7, sessionId: 'S7' });
  // The rows differ just enough to tell the filters apart. The representative may request systems
  // 12 and 15 but not 16, although 16 exists and belongs to category 9. Procedure 5 has two rows,
  // one for category 8 and one for category 9. The id lists have uneven spaces, which the code
  // under test has to accept.
  const rows = [
    `INSERT INTO salesReps (userId, salesRepID, originalSalesRepID, salesRepName, warehouseId, branchId, productSystemIds)
     VALUES (7, 7, 1, 'Maya', 1, 1, '12, 15')`,
    `INSERT INTO productSystems (userId, id, name, description, branchId)
     VALUES (7, 12, 'Stem', '', 1), (7, 15, 'Cup', '', 1), (7, 16, 'Nail', '', 1)`,
    `INSERT INTO prodSystemCats (userId, id, name, productSystemIDs, branchId, sequence)
     VALUES (7, 8, 'Cemented', ' 12,  15', 1, 1), (7, 9, 'Hip', ' 12,  15,  16', 1, 2)`,
    `INSERT INTO procedures (userId, active, id, name, productSystemCategoryIDs, branchId)
     VALUES (7, 1, 5, 'Hip', '8', 1), (7, 1, 5, 'Hip', '9', 1)`,
  ];
  for (const sql of rows) await executeNonQuery('customer', sql);
});

/**
 * A system as a case holds it. The id is text here, while the tests also add systems with numeric
 * ids, so comparisons must not depend on the type.
 */
const stem = { id: '12', name: 'Stem', categoryId: 9, categoryName: 'Hip', quantity: 2 };

/**
 * The case opened last is the current one. A test that opens a second case therefore also replaces
 * the current case.
 */
function opened(record: Partial<CaseRecord> = {}, values: Partial<OpenCase> = {}): OpenCase {
  const openCase = sampleCase(record, values);
  currentCase.set(openCase);
  return openCase;
}

/**
 * Writes each system as id, category and quantity, so stem becomes '12 9 2'. Number() makes '12'
 * and 12 look the same.
 */
const systems = ({ record }: OpenCase) =>
  record.productSystems.map(({ id, categoryId, quantity }) => [Number(id), categoryId, quantity].join(' '));
const items = ({ record }: OpenCase) =>
  record.requestedItems.map(({ inventoryItemId, qty }) => [inventoryItemId, qty].join(' '));

test('fills a new case, but not a stored case, from the usual preference card of the chosen physician', async () => {
  // Entries are separated by ~~ and their fields by ||, in the order id, quantity, category. So
  // '12||2||9' is two of system 12 from category 9. The entry '15||1' names no category and still
  // ends up in category 9. Item 502 has no quantity and is not requested.
  const usual = {
    productSystemId: '12||2||9~~15||1~~16||1||9~~12||3||77',
    inventoryItems: '501||2~~502',
    note: 'Left',
  };
  await physiciansPreference.savePhysician(7, card(usual));
  const nobody = { physician: { id: '', name: '' } };
  // The id 0 marks a case that has not been stored yet, which is what lets the card fill it.
  const created = opened(nobody, { id: 0 });
  await choosePhysician(created, { id: 4, name: 'Dr. Quist' });
  // The representative cannot request system 16, and category 77 does not belong to the procedure.
  expect(systems(created)).toEqual(['12 9 2', '15 9 1']);
  expect(items(created)).toEqual(['501 2']);
  expect(created.record.notes).toBe('Left');

  // This case keeps the id of the sample, so it counts as stored. Its systems and notes stay as
  // they are, but the card 66 is cleared, because it was chosen before the physician changed.
  const stored = opened({
    ...nobody,
    productSystems: [stem],
    notes: 'Mine',
    preference: { id: '66', name: 'His' },
  });
  await choosePhysician(stored, { id: 4, name: 'Dr. Quist' });
  expect([systems(stored), stored.record.notes, stored.record.preference.id]).toEqual([
    ['12 9 2'],
    'Mine',
    '',
  ]);
});

// In the first row the card id '0' gives an empty name, even though a card with that id and the
// name Usual is stored. A kit check setting of null counts as allowed; '0' forbids it.
test.each([
  ['0', null, '', true],
  ['66', '0', 'Knee', false],
])(
  'for a stored case with the preference card %j and the kit check setting %j, reads the card name $2 and offers the kit check: $3',
  async (physicianPreferenceId, isAllowed, name, isCheckOffered) => {
    await physiciansPreference.savePhysician(7, card({}));
    await physiciansPreference.savePhysician(7, card({ physicianPreferenceId: 66, preferenceName: 'Knee' }));
    // There is no WHERE clause, so both rows of procedure 5 get the same setting and it does not
    // matter which of them is read.
    await executeNonQuery('customer', 'UPDATE procedures SET isMobileAvailabilityCheckAllowed = ?', [
      isAllowed,
    ]);
    await addCase(7, 5001, { physicianID: 4, procTypeID: 5, physicianPreferenceId });
    const stored = await readCase(5001);
    expect(stored?.record.preference.name).toBe(name);
    expect(stored?.isMobileAvailabilityCheckAllowed).toBe(isCheckOffered);
  },
);

/**
 * The spy still calls the real method; it records the messages on the way.
 */
const notify = vi.spyOn(onScreen.notice, 'raise');
/** The messages to the user. */
const texts = () => notify.mock.calls.map(([error]) => error.text);

// Each row gives the notes as the user leaves them, the notes expected after the second physician
// is chosen, and the lines that a message must name. In the third row 'Left side' is unchanged and
// goes, while the edited line stays and is reported. In the last row 296 characters, a line break
// and 'Right' would make 302, which is more than the notes can take, so the new note is left out
// and reported instead.
test.each([
  [
    "replaces the note of the former physician's preference card",
    'LATEX ALLERGY\nLeft side\nTourniquet off',
    'LATEX ALLERGY\nRight',
    [],
  ],
  [
    "keeps the text that the user has written instead of the card's note",
    'LATEX ALLERGY\nCall the office',
    'LATEX ALLERGY\nCall the office\nRight',
    [],
  ],
  [
    "keeps and reports a line of the card's note that the user has edited",
    'LATEX ALLERGY\nLeft side\nTourniquet off. Call Ann!',
    'LATEX ALLERGY\nTourniquet off. Call Ann!\nRight',
    ['Tourniquet off. Call Ann!'],
  ],
  ["reports the new card's note if there is no room for it", 'x'.repeat(296), 'x'.repeat(296), ['Right']],
])('when the user chooses another physician, %s', async (_, written, left, named) => {
  await physiciansPreference.savePhysician(
    7,
    card({ productSystemId: '12||2||9', note: 'Left side\nTourniquet off' }),
  );
  await physiciansPreference.savePhysician(7, card({ id: 44, productSystemId: '15||3||9', note: 'Right' }));
  // The text that is there before any card is applied must survive both choices, because it came
  // from no card.
  const created = opened({ physician: noChoice, notes: 'LATEX ALLERGY' }, { id: 0 });
  await choosePhysician(created, { id: 4, name: 'Dr. Quist' });
  // The card's note is added below the existing text on lines of its own. The next choice has to
  // find exactly these lines again in order to remove them.
  expect(created.record.notes).toBe('LATEX ALLERGY\nLeft side\nTourniquet off');
  // Stands for the user's typing between the two choices.
  changeCase(created, { notes: written });
  // Messages from the first choice must not count below.
  notify.mockClear();
  await choosePhysician(created, { id: 44, name: 'Dr. Lee' });
  expect(created.record.notes).toBe(left);
  // The lists must have equal length, so a row without names also proves that no message was
  // raised. The line break in front of the name shows that the message puts it on its own line.
  expect(texts()).toEqual(named.map((name) => expect.stringContaining(`\n${name}`)));
});

test("removes the preference card's note from an unsent case when the user chooses another procedure", async () => {
  await physiciansPreference.savePhysician(7, card({ productSystemId: '12||2||9', note: 'Left' }));
  // The mark in noSave makes this a case with unsent changes. The line break in the notes is
  // stored as &#10; and has to be decoded on reading, or 'Left' would not be found as a line of
  // its own.
  await addCase(7, 5001, { physicianID: 4, procTypeID: 5, noSave: '*', notes: 'LATEX ALLERGY&#10;Left' });
  const stored = (await readCase(5001)) as OpenCase;
  // No card is stored for procedure 6, so the old note goes and nothing takes its place.
  await chooseProcedure(stored, { id: 6, name: 'Wrist' } as ProcedureChoice);
  expect(stored.record.notes).toBe('LATEX ALLERGY');
});

const screw = { id: 501, catNum: '700001', description: '' } as CatalogItem;

// The function in a row runs before the choice under test. What counts is whether any physician
// had been chosen when the item was requested: without one the item belongs to the case and stays,
// otherwise it goes with that physician.
test.each([
  ['keeps an item that was requested before any physician was chosen', undefined, ['501 1']],
  [
    'removes an item that was requested for another physician',
    (openCase: OpenCase) => choosePhysician(openCase, { id: 44, name: 'Dr. Lee' }),
    [],
  ],
  [
    'removes an item that was requested for an earlier physician, even if the physician was cleared in the meantime',
    async (openCase: OpenCase) => {
      // The item is added while Dr. Lee is chosen, and the change of the representative then
      // clears the physician. The case has to remember that the item was requested under a
      // physician, since the empty physician field no longer shows it.
      await choosePhysician(openCase, { id: 44, name: 'Dr. Lee' });
      addItem(openCase, screw);
      await chooseSalesRep(openCase, { id: 8, name: 'Noor' });
    },
    [],
  ],
])('when the user chooses a physician, %s', async (_, before, left) => {
  const created = opened({ physician: noChoice, procedure: noChoice }, { id: 0 });
  await before?.(created);
  // The first two rows arrive here without an item and get it now: in the first before any
  // physician, in the second while Dr. Lee is chosen.
  if (created.record.requestedItems.length === 0) addItem(created, screw);
  notify.mockClear();
  await choosePhysician(created, { id: 4, name: 'Dr. Quist' });
  expect(items(created)).toEqual(left);
  // A removed item must be named by its catalogue number; an item that stays causes no message.
  expect(texts()).toEqual(left.length > 0 ? [] : [expect.stringContaining('700001')]);
});

test('ignores the preference card of a physician who was replaced while the card was being read', async () => {
  await physiciansPreference.savePhysician(7, card({ productSystemId: '12||2||9', note: 'Left' }));
  const created = opened({ physician: { id: '', name: '' } }, { id: 0 });
  // Both calls start before either has finished, and Dr. Lee is chosen second. He has no card, so
  // the case must stay empty; if the late card of Dr. Quist were applied, the result would be '12
  // 9 2' and 'Left'.
  await Promise.all([
    choosePhysician(created, { id: 4, name: 'Dr. Quist' }),
    choosePhysician(created, { id: 44, name: 'Dr. Lee' }),
  ]);
  expect([systems(created), created.record.notes]).toEqual([[], '']);
});

test('keeps a product system that the user chose while the preference card was being read', async () => {
  await physiciansPreference.savePhysician(7, card({ productSystemId: '15||1||9', note: 'Left' }));
  const created = opened({ physician: { id: '', name: '' } }, { id: 0 });
  // Deliberately not awaited, so that the next line adds a system while the card is still being
  // read.
  const choice = choosePhysician(created, { id: 4, name: 'Dr. Quist' });
  addSystem(created, { id: 9, name: 'Hip' }, { id: 12, name: 'Stem' });
  await choice;
  // The card is then left out as a whole: neither its system 15 nor its note arrives. A system
  // added by hand starts with quantity 1.
  expect([systems(created), created.record.notes]).toEqual([['12 9 1'], '']);
});

test('offers no product systems after a change of the representative, until a procedure is chosen', async () => {
  const openCase = opened({ salesRep: { id: 7, name: 'Maya' } }, { productSystemCategoryIds: [8, 9] });
  await chooseSalesRep(openCase, { id: 8, name: 'Noor' });
  // The tables still hold categories 8 and 9, so the empty list comes from the changed case and
  // not from a lack of data.
  expect(await readCategories(openCase)).toEqual([]);
});

test('replaces all systems and items with those of the chosen preference card, until the user changes them', async () => {
  await physiciansPreference.savePhysician(
    7,
    card({ physicianPreferenceId: 901, productSystemId: '15||1||9' }),
  );
  // This card is tied to hospital 3, while card 901 has hospital 0 and is offered at other
  // hospitals too.
  await physiciansPreference.savePhysician(
    7,
    card({ physicianPreferenceId: 902, preferenceName: 'Here', hospitalId: 3, inventoryItems: '501||1' }),
  );
  const openCase = opened({ productSystems: [stem], notes: 'Mine' });
  const cards = await listCards(openCase);
  expect(cards).toEqual([
    { id: 902, name: 'Here' },
    { id: 901, name: 'Usual' },
  ]);
  notify.mockClear();
  // Choosing a card by hand replaces the systems even in a stored case, unlike the choice of a
  // physician. The notes stay.
  await chooseCard(openCase, { id: 901, name: 'Usual' });
  expect([systems(openCase), openCase.record.notes]).toEqual([['15 9 1'], 'Mine']);
  const here = { id: 902, name: 'Here' };
  // Card 902 has no systems, so system 15 of the former card goes without a message.
  await chooseCard(openCase, here);
  expect([systems(openCase), items(openCase), openCase.record.preference.id]).toEqual([[], ['501 1'], 902]);
  // The message names only the system that was chosen by hand, not the system of the former card.
  expect(texts()).toEqual([expect.stringMatching(/:\nStem \u00D72$/)]);
  // A change by hand means that the case no longer matches the card, so the chosen card is cleared
  // while the item stays.
  setItemQuantity(openCase, 501, 4);
  expect([items(openCase), openCase.record.preference.id]).toEqual([['501 4'], '']);
  // The physician has no usual card, so nothing is requested any more.
  await chooseCard(openCase, noChoice);
  expect(items(openCase)).toEqual([]);
  // The quantity 4 was set by hand, so its loss is reported, as with the stem above.
  expect(texts().at(-1)).toMatch(/ \u00D74$/);
  // Choosing the same card again restores its own quantity 1, not the 4 from before.
  await chooseCard(openCase, here);
  expect(items(openCase)).toEqual(['501 1']);

  const hospital = { id: 33, name: 'Harbour', branchId: 1, branchName: 'Lakeshore', currencyCode: 'USD' };
  // Card 902 belongs to hospital 3 and is no longer offered after the change to hospital 33.
  await chooseHospital(openCase, hospital as Hospital);
  expect(await listCards(openCase)).toEqual([{ id: 901, name: 'Usual' }]);
});

test('requests a system from the loaner bank until the user has removed the system from both of its categories', () => {
  const request = { productSystemIds: '12||15', attention: 'Ruth' };
  const cup = { ...stem, id: '15', name: 'Cup' };
  const openCase = opened({ productSystems: [stem, cup], loanerBankRequest: request });
  const [hip, cemented] = [
    { id: 9, name: 'Hip' },
    { id: 8, name: 'Cemented' },
  ];
  addSystem(openCase, cemented, { id: 12, name: 'Stem' });
  // The category passed in decides which entry changes, not the categoryId inside stem. So the
  // entry in category 8 becomes 5 and the one in category 9 keeps 2.
  setSystemQuantity(openCase, cemented, stem, 5);
  expect(systems(openCase)).toEqual(['12 9 2', '15 9 2', '12 8 5']);
  // The second argument supplies the stem even when the case no longer contains it. If 12 is then
  // absent from the result, it has left the request itself.
  const asked = (one: OpenCase) => loanerBankSystems(one, [stem]).asked.map(({ id }) => Number(id));
  removeSystem(openCase, hip, stem);
  // System 12 is still in the category Cemented, so the request keeps it.
  expect(asked(openCase)).toEqual([12, 15]);
  removeSystem(openCase, cemented, stem);
  expect(asked(openCase)).toEqual([15]);

  // A request with an id has already been sent, so removing the system from the case does not
  // change it. System 15 is neither in this case nor in the list passed in, and does not appear.
  const sent = opened({ productSystems: [stem], loanerBankRequest: { ...request, id: 1 } });
  removeSystem(sent, hip, stem);
  expect(asked(sent)).toEqual([12]);
});

test('requires the shipping details of a request to the loaner bank, unless the next save does not send it', () => {
  setUp.set({ ...defaultPreferences, appMode: 'onLine' });
  // The trailing separator in '12||' must not produce an empty second system.
  const openCase = opened({ productSystems: [stem], loanerBankRequest: { productSystemIds: '12||' } });
  expect(lacksShipping(openCase)).toBe(true);
  // Works on a copy, so that openCase keeps its status for the checks below.
  const withKits = { ...openCase, record: { ...openCase.record, caseStatusID: 2 } };
  expect(lacksShipping(withKits)).toBe(false);
  expect(loanerBankSystems(openCase, [])).toMatchObject({ asked: [{ id: '12' }], left: [] });
  setUp.set({ ...defaultPreferences, appMode: 'offLine' });
  // Off line the next save does not send the request, so its shipping details are not required
  // yet.
  expect(lacksShipping(openCase)).toBe(false);
  setUp.set({ ...defaultPreferences, appMode: 'onLine' });
  // With its only system gone the request asks for nothing, so no details are needed. The removal
  // counts as a change that has to be saved.
  dropSystem(openCase, 12);
  expect([lacksShipping(openCase), openCase.isUnsaved]).toEqual([false, true]);
  // The id shows that this request was sent before.
  expect(lacksShipping(opened({ loanerBankRequest: { id: 1, productSystemIds: '12' } }))).toBe(false);
});

test('lists an item once if the user adds it twice, and removes it if its quantity is 0', () => {
  const openCase = opened();
  const item = { id: 501, catNum: 'A', description: '' } as CatalogItem;
  addItem(openCase, item);
  addItem(openCase, item);
  expect(items(openCase)).toEqual(['501 2']);
  // The id is text here and a number above; both must find the same item.
  setItemQuantity(openCase, '501', 0);
  expect(items(openCase)).toEqual([]);
});

// A card for a single hospital clashes with the cards of that hospital and with those for no
// particular hospital. A card for all hospitals does not clash with Here, which belongs to
// hospital 3. Names are compared with their case, so 'usual' is free, and with 'No' there is no
// new card to check.
test.each([
  ['Single', 'Usual', true],
  ['Single', 'Here', true],
  ['All', 'Here', false],
  ['Single', 'usual', false],
  ['No', 'Usual', false],
] as const)(
  'finds out for a new preference card (%s) whether the name "%s" is already used: %s',
  async (createPreference, newPreferenceName, isTaken) => {
    await physiciansPreference.savePhysician(7, card({ physicianPreferenceId: 901 }));
    await physiciansPreference.savePhysician(
      7,
      card({ physicianPreferenceId: 902, preferenceName: 'Here', hospitalId: 3 }),
    );
    // Not awaited yet, because a taken name shows itself as a rejection that the next line has to
    // receive.
    const check = validatePreferenceName(opened({ createPreference, newPreferenceName }));
    if (isTaken) await expect(check).rejects.toMatchObject({ number: 1033 });
    else await check;
  },
);

test('applies the preference card of another procedure also to a stored case, and reports the removed systems', async () => {
  await physiciansPreference.savePhysician(7, card({ productSystemId: '12||2||9' }));
  const cup = { ...stem, id: '15', name: 'Cup' };
  const openCase = opened({ procedure: { id: 6, name: 'Knee' }, notes: 'Mine', productSystems: [cup, stem] });
  notify.mockClear();
  // Category 9 is among those of the new procedure, so the card's entry '12||2||9' is accepted.
  await chooseProcedure(openCase, {
    id: 5,
    name: 'Hip',
    productSystemCategoryIds: [8, 9],
    isMobileAvailabilityCheckAllowed: true,
  });
  expect([systems(openCase), openCase.record.notes]).toEqual([['12 9 2'], 'Mine']);
  // The stem is on the card as well and so is not reported as removed. The pattern allows no other
  // line beside the cup.
  expect(texts()).toEqual([expect.stringMatching(/:\nCup \u00D72$/)]);
});
