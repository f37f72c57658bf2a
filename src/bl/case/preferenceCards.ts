/**
 * The physician's preference cards in the open case. A card brings product systems, loose items and a note; the case
 * follows it until one of the former is changed by hand. Card 0 applies by itself.
 */
import { type Id, isSameId } from '../../core/id.ts';
import { replaceBrokenJSON } from '../../core/inputFilters.ts';
import { inParts } from '../../core/lists.ts';
import { log } from '../../core/log.ts';
import { unpackRecords } from '../../core/packedTexts.ts';
import { isNullOrEmpty } from '../../core/text.ts';
import type { RequestedItem } from '../../database/case/caseInventoryItems.ts';
import { physiciansPreference } from '../../database/lists/physiciansPreference.ts';
import { prodSystemCats } from '../../database/lists/prodSystemCats.ts';
import { productSystems } from '../../database/lists/productSystems.ts';
import { salesReps } from '../../database/lists/salesReps.ts';
import { inventoryItem } from '../lists/inventoryItem.ts';
import {
  type CaseRecord,
  type ChosenProductSystem,
  changeCase,
  isNewCase,
  type Named,
  noChoice,
  type OpenCase,
  sameChoices,
} from './openCase.ts';
import { clearProductSystem, readIds, withProductSystems } from './productSystems.ts';
import { isLoanerCase } from './statusRules.ts';

const usualCard = 0;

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

interface CardContents {
  /** Nothing when the card names none; it then has no note either. */
  readonly kits: { readonly systems: readonly ChosenProductSystem[]; readonly notes: string } | undefined;
  readonly requestedItems: readonly RequestedItem[];
}

async function readCard(openCase: OpenCase, cardId: Id): Promise<CardContents> {
  const { userId, record } = openCase;
  const { physician, procedure } = record;
  const hospitalId = record.hospital.id || 0;
  const [card, items] = await Promise.all([
    physiciansPreference.selectPreferenceProductSystem(
      userId,
      physician.id,
      procedure.id,
      hospitalId,
      cardId,
    ),
    physiciansPreference.selectInvItems(userId, physician.id, hospitalId, procedure.id, cardId),
  ]);
  const systems = card?.productSystemId ?? '';
  return {
    kits: isNullOrEmpty(systems)
      ? undefined
      : { systems: await resolveSystems(openCase, systems), notes: replaceBrokenJSON(card?.note ?? '') },
    requestedItems: await resolveItems(openCase, items),
  };
}

/** A consignment case needs no kits. */
function kitsOf(
  openCase: OpenCase,
  { kits }: CardContents,
  record = openCase.record,
): Partial<CaseRecord> | undefined {
  if (!kits || !isLoanerCase(openCase)) return undefined;
  return { ...withProductSystems(record, kits.systems), notes: kits.notes };
}

/** By hand, and in the place of all that was chosen before. */
export async function chooseCard(openCase: OpenCase, card: Named): Promise<void> {
  if (isSameId(card.id, openCase.record.preference.id)) return;
  const isSame = sameChoices(openCase);
  const contents = await readCard(openCase, card.id || usualCard);
  if (!isSame()) return;
  const emptied = { ...openCase.record, ...clearProductSystem(openCase.record) };
  const values = {
    ...emptied,
    preference: Number(card.id) ? card : noChoice,
    requestedItems: contents.requestedItems,
    ...kitsOf(openCase, contents, emptied),
  };
  changeCase(openCase, values, 'preferenceScr');
}

async function applyUsualCard(openCase: OpenCase, hasCards: boolean): Promise<Partial<CaseRecord>> {
  if (!hasCards) return { preference: noChoice, requestedItems: [], ...clearProductSystem(openCase.record) };
  const contents = await readCard(openCase, usualCard);
  return {
    preference: noChoice,
    requestedItems: contents.requestedItems,
    ...kitsOf(openCase, contents),
  };
}

/** For a card that nobody has chosen: whether it still finds what the case needed when it was looked for. */
function sameNeeds(openCase: OpenCase): () => boolean {
  const needs = ({ record }: OpenCase) => [
    record.productSystems,
    record.requestedItems,
    record.preference,
    record.notes,
  ];
  const found = needs(openCase);
  return () => needs(openCase).every((need, index) => need === found[index]);
}

/**
 * After another hospital, physician or procedure was chosen. A stored case keeps what it asks for, unless the procedure
 * is another; but it cannot follow a card that is not for it.
 */
export async function getPhysicianPrefs(openCase: OpenCase, isOtherProcedure: boolean): Promise<void> {
  const { physician, procedure, preference } = openCase.record;
  if (!physician.id || !procedure.id) return;
  const [hasSameChoices, hasSameNeeds] = [sameChoices(openCase), sameNeeds(openCase)];
  const isSame = () => hasSameChoices() && hasSameNeeds();
  try {
    const cards = await listCards(openCase);
    if (isNewCase(openCase) || isOtherProcedure) {
      const values = await applyUsualCard(openCase, cards.length > 0);
      if (isSame()) changeCase(openCase, values);
    } else if (preference.id && !cards.some(({ id }) => isSameId(id, preference.id)) && isSame()) {
      changeCase(openCase, { preference: noChoice });
    }
  } catch (error) {
    // The case can do without a card.
    log(error);
  }
}
