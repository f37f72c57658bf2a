/**
 * Decides which product systems, items and notes a case has. They come from the physician's usual preference card, or
 * the user has chosen them by hand. "By hand" means that the user has changed the systems or items, copied a case, or
 * picked a card.
 *
 * - If the user replaces the physician of a new case, or the procedure of any case, the new usual card replaces
 *   everything.
 * - If the user replaces the hospital of a new case, or chooses its first physician or procedure, the new usual card
 *   only replaces the contents of the former usual card.
 * - If the user chooses the same value again, nothing changes. Exception: a new case without systems and items gets the
 *   contents of the usual card, unless the user has removed them by hand.
 */
import { type Id, isSameId } from '../../core/id.ts';
import { replaceBrokenJSON } from '../../core/inputFilters.ts';
import { inParts } from '../../core/lists.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { unpackRecords } from '../../core/packedTexts.ts';
import { isNullOrEmpty } from '../../core/text.ts';
import type { RequestedItem } from '../../database/case/caseInventoryItems.ts';
import { type PreferenceCard, physiciansPreference } from '../../database/lists/physiciansPreference.ts';
import { prodSystemCats } from '../../database/lists/prodSystemCats.ts';
import { productSystems } from '../../database/lists/productSystems.ts';
import { salesReps } from '../../database/lists/salesReps.ts';
import { inventoryItem } from '../lists/inventoryItem.ts';
import { onScreen } from '../onScreen.ts';
import { itemWords, systemWords } from './entryNames.ts';
import {
  type CaseRecord,
  type ChosenProductSystem,
  changeCase,
  currentCase,
  isNewCase,
  type Named,
  noChoice,
  type OpenCase,
  sameChoices,
} from './openCase.ts';
import { readIds } from './productSystems.ts';
import { isLoanerCase } from './statusRules.ts';

const usualCard = 0;

/** The largest number of characters in the new note of a case. */
export const noteLength = 300;

type Needs = Pick<CaseRecord, 'productSystems' | 'requestedItems' | 'notes'>;

const noNeeds: Needs = { productSystems: [], requestedItems: [], notes: '' };

/** Describes the systems and items for the user, for example "Knee system ×2". */
export const needsOf = (record: CaseRecord): readonly string[] => [
  ...systemWords(record),
  ...itemWords(record),
];

export function lostNeeds(before: CaseRecord, now: CaseRecord): readonly string[] {
  const needs = needsOf(now);
  return needsOf(before).filter((need) => !needs.includes(need));
}

/** Unpacks the entries of a preference card, with `size` fields each. Leaves out entries without a quantity. */
function readEntries(text: string, size: number): string[][] {
  return unpackRecords(text)
    .flatMap((fields) =>
      inParts(
        fields.map((field) => field.trim()),
        size,
      ),
    )
    .filter(([id, quantity]) => id && quantity);
}

/** Returns the preference cards that apply to the case, sorted by name. */
export async function listCards({ userId, record, branch }: OpenCase): Promise<readonly Named[]> {
  const { physician, procedure, hospital } = record;
  const cards = await physiciansPreference.selectPreferenceName(
    physician.id,
    branch.id,
    userId,
    hospital.id,
    procedure.id,
  );
  return cards.map((card) => ({ id: card.physicianPreferenceId, name: card.preferenceName ?? '' }));
}

/** Leaves out systems that the representative cannot request, and systems without a category in the procedure. */
async function resolveSystems(openCase: OpenCase, text: string): Promise<readonly ChosenProductSystem[]> {
  const { userId, record, branch } = openCase;
  const allowed = readIds(await salesReps.selectProductSystemBySalesRepId(record.salesRep.id));
  const entries = readEntries(text, 3).filter(([id = '']) => allowed.includes(id));
  const systems = new Map<string, ChosenProductSystem>();
  const found = await Promise.all(
    entries.map(([id = '']) =>
      Promise.all([
        prodSystemCats.selectByProcedureCategoryByProductSystemsAndProcedure(
          userId,
          branch.id,
          record.procedure.id,
          id,
        ),
        productSystems.selectByProducts(userId, id),
      ]),
    ),
  );
  for (const [index, [categories, [system]]] of found.entries()) {
    const [id = '', quantity, categoryId] = entries[index] ?? [];
    const category = categoryId ? categories.find((one) => String(one.id) === categoryId) : categories.at(-1);
    const key = `${category?.id}||${id}`;
    if (!category || !system || systems.has(key)) continue;
    systems.set(key, {
      id,
      name: system.name,
      categoryId: category.id,
      categoryName: category.name,
      quantity: Number(quantity) || 0,
    });
  }
  return [...systems.values()];
}

async function resolveItems(openCase: OpenCase, text: string): Promise<readonly RequestedItem[]> {
  const quantities = new Map<string, number>();
  for (const [id = '', quantity] of readEntries(text, 2)) {
    quantities.set(id, (quantities.get(id) ?? 0) + (Number(quantity) || 0));
  }
  const catalog = (await inventoryItem.getByIds([...quantities.keys()].join(','))) ?? [];
  return [...quantities].map(([id, qty]) => {
    const item = catalog.find((one) => String(one.id) === id);
    return {
      caseId: openCase.id,
      inventoryItemId: Number(id),
      catNum: item?.catNum ?? '',
      qty,
      description: item?.description ?? '',
      businessUnitId: item?.businessUnitId ?? null,
    };
  });
}

/**
 * A consignment case gets no product systems and no note, because it needs no kits. The note of a card without product
 * systems is ignored.
 */
async function readKits(
  openCase: OpenCase,
  card: Pick<PreferenceCard, 'productSystemId' | 'note'> | undefined,
): Promise<Partial<Needs>> {
  const systems = card?.productSystemId ?? '';
  if (isNullOrEmpty(systems) || !isLoanerCase(openCase)) return {};
  return {
    productSystems: await resolveSystems(openCase, systems),
    notes: replaceBrokenJSON(card?.note ?? ''),
  };
}

async function readCard(openCase: OpenCase, cardId: Id): Promise<Needs> {
  const { userId, record, branch } = openCase;
  const choice = {
    userId,
    physicianId: record.physician.id,
    branchId: branch.id,
    hospitalId: record.hospital.id || 0,
    procedureId: record.procedure.id,
    physicianPreferenceId: cardId,
  };
  const [card, items] = await Promise.all([
    physiciansPreference.selectPreferenceProductSystem(choice),
    physiciansPreference.selectInvItems(choice),
  ]);
  return {
    ...noNeeds,
    ...(await readKits(openCase, card)),
    requestedItems: await resolveItems(openCase, items),
  };
}

const wordsOf = (line: string): ReadonlySet<string> => new Set(line.toUpperCase().match(/[\p{L}\p{N}]+/gu));

/** True if `line` is probably an edited version of `former`, because at least half of the words are the same. */
function isLeftOf(line: string, former: string): boolean {
  const [words, sought] = [wordsOf(line), [...wordsOf(former)]];
  return sought.length > 0 && 2 * sought.filter((word) => words.has(word)).length >= sought.length;
}

/**
 * Replaces the lines that the former card has added to the notes. A line that the user has edited stays in the notes,
 * and `texts` contains a message about it.
 */
function exchangeNote(notes: string, former: string, next: string) {
  if (former === next) return { notes, cardNote: next, texts: [] };
  const lines = notes.split('\n');
  const changed = (former ? former.split('\n') : []).filter((line) => {
    const place = lines.lastIndexOf(line);
    if (place >= 0) lines.splice(place, 1);
    return place < 0;
  });
  const writtenOn = lines.filter((line) => changed.some((one) => isLeftOf(line, one)));
  const own = lines.join('\n');
  const both = [own, next].filter(Boolean).join('\n');
  const hasRoom = both.length <= noteLength;
  return {
    notes: hasRoom ? both : own,
    cardNote: hasRoom ? next : '',
    texts: [
      ...(writtenOn.length > 0 ? [message('msgNoteOfFormerCard', writtenOn.join('\n'))] : []),
      ...(hasRoom ? [] : [message('msgCardNoteLeftOut', next)]),
    ],
  };
}

/** Replaces everything that the case requests. Returns messages for the user. */
function exchangeNeeds(openCase: OpenCase, needs: Needs, card = noChoice): readonly string[] {
  const { notes, cardNote, texts } = exchangeNote(
    openCase.record.notes,
    openCase.needsOrigin.cardNote,
    needs.notes,
  );
  openCase.needsOrigin = { ...openCase.needsOrigin, isByHand: card.id !== '', cardNote };
  changeCase(openCase, { ...needs, notes, preference: Number(card.id) ? card : noChoice }, 'preferenceScr');
  return texts;
}

/** Shows the user what a choice has removed from the case (`lost`), together with other messages. */
export function tellOfNeeds(openCase: OpenCase, lost: readonly string[], others: readonly string[]): void {
  const texts = [...(lost.length > 0 ? [message('msgTakenOut', lost.join('\n'))] : []), ...others];
  if (texts.length === 0 || currentCase.get() !== openCase) return;
  void onScreen.notice.raise(new NumberedError(undefined, texts.join('\n\n')));
}

/** True if the case still has the contents of the card. */
const isFollowed = ({ record, needsOrigin }: OpenCase, { id }: Named): boolean =>
  isSameId(id, record.preference.id) && (id !== '' || !needsOrigin.isByHand);

/** A card without an id stands for the physician's usual card. */
export async function chooseCard(openCase: OpenCase, card: Named): Promise<void> {
  if (isFollowed(openCase, card)) return;
  const isSame = sameChoices(openCase);
  const needs = await readCard(openCase, card.id || usualCard);
  if (!isSame()) return;
  const { record: before, needsOrigin } = openCase;
  const texts = exchangeNeeds(openCase, needs, card);
  // The contents of a former card are replaced without a message.
  const lost = needsOrigin.isByHand && !before.preference.id ? lostNeeds(before, openCase.record) : [];
  tellOfNeeds(openCase, lost, texts);
}

/**
 * Applies the physician's usual card after a choice of the hospital, physician or procedure. Returns messages for the
 * user. `isAnew`: true if the card also replaces what was chosen by hand.
 */
export async function followCard(openCase: OpenCase, isAnew: boolean): Promise<readonly string[]> {
  const texts = isAnew ? exchangeNeeds(openCase, noNeeds) : [];
  const isSame = sameChoices(openCase);
  // Check this again after each step, because the user may choose something by hand while the cards are read.
  const follows = () => !openCase.needsOrigin.isByHand && (isAnew || isNewCase(openCase));
  try {
    const { physician, procedure } = openCase.record;
    const cards = physician.id && procedure.id ? await listCards(openCase) : [];
    const needs = follows() && cards.length > 0 ? await readCard(openCase, usualCard) : noNeeds;
    if (!isSame()) return texts;
    if (follows()) return [...texts, ...exchangeNeeds(openCase, needs)];
    const { id } = openCase.record.preference;
    if (id && !cards.some((card) => isSameId(card.id, id))) changeCase(openCase, { preference: noChoice });
  } catch (error) {
    // Only log the error, because a case can be saved without a card.
    log(error);
  }
  return texts;
}
