/**
 * What a case asks for: product systems, loose items and a note. They come from the usual card of its physician for its
 * procedure and hospital, or its user has chosen them by hand: with another quantity, by emptying a list, as a copy, or by
 * picking a card.
 *
 * - Another physician of a new case, and another procedure of any case, begin anew, with the usual card.
 * - Another hospital, and a first physician or procedure, exchange what a new case has from its usual card. What was
 *   chosen by hand stays.
 * - The same choice again changes nothing. But it fills a new case that asks for nothing, if nobody has emptied it.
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

/** Characters that the new note of a case can have. */
export const noteLength = 300;

type Needs = Pick<CaseRecord, 'productSystems' | 'requestedItems' | 'notes'>;

const noNeeds: Needs = { productSystems: [], requestedItems: [], notes: '' };

/** As the user reads them. */
export const needsOf = (record: CaseRecord): readonly string[] => [
  ...systemWords(record),
  ...itemWords(record),
];

export function lostNeeds(before: CaseRecord, now: CaseRecord): readonly string[] {
  const needs = needsOf(now);
  return needsOf(before).filter((need) => !needs.includes(need));
}

/** A record can hold several entries of `size` fields. One without its quantity says nothing. */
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

/** Those for the case's physician and procedure in its hospital and branch, by name. */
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

/** Only what the representative may ask for, and the procedure has a category for. */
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

/** A consignment case needs no kits. A card that names none has no note either. */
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

/** Whether it still has at least half of the words that stood in the other. */
function isLeftOf(line: string, former: string): boolean {
  const [words, sought] = [wordsOf(line), [...wordsOf(former)]];
  return sought.length > 0 && 2 * sought.filter((word) => words.has(word)).length >= sought.length;
}

/**
 * A card's note stands in lines of its own, which go with the card. A line in which the user has written stays, and he is
 * to read it.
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

/** In the place of all that the case asks for. Gives what its user is to read. */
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

/** Of what a choice has taken out, and has changed beside it. */
export function tellOfNeeds(openCase: OpenCase, lost: readonly string[], others: readonly string[]): void {
  const texts = [...(lost.length > 0 ? [message('msgTakenOut', lost.join('\n'))] : []), ...others];
  if (texts.length === 0 || currentCase.get() !== openCase) return;
  void onScreen.notice.raise(new NumberedError(undefined, texts.join('\n\n')));
}

/** What was chosen by hand follows no card, and so not the usual one either. */
const isFollowed = ({ record, needsOrigin }: OpenCase, { id }: Named): boolean =>
  isSameId(id, record.preference.id) && (id !== '' || !needsOrigin.isByHand);

/** By hand. Without a card the case follows the usual one again. */
export async function chooseCard(openCase: OpenCase, card: Named): Promise<void> {
  if (isFollowed(openCase, card)) return;
  const isSame = sameChoices(openCase);
  const needs = await readCard(openCase, card.id || usualCard);
  if (!isSame()) return;
  const { record: before, needsOrigin } = openCase;
  const texts = exchangeNeeds(openCase, needs, card);
  // Another card takes the place of the last one without a word.
  const lost = needsOrigin.isByHand && !before.preference.id ? lostNeeds(before, openCase.record) : [];
  tellOfNeeds(openCase, lost, texts);
}

/** After a choice. Gives what its user is to read. */
export async function followCard(openCase: OpenCase, isAnew: boolean): Promise<readonly string[]> {
  const texts = isAnew ? exchangeNeeds(openCase, noNeeds) : [];
  const isSame = sameChoices(openCase);
  // The user may choose something himself meanwhile.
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
    // The case can do without a card.
    log(error);
  }
  return texts;
}
