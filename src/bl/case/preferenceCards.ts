/**
 * The physician's preference cards in the open case. A card brings product systems, loose items and a note; the case
 * follows it until one of the former is changed by hand. Card 0 applies by itself. What a card has brought goes with it,
 * and what the user has entered or changed stays.
 */
import { type Id, isSameId } from '../../core/id.ts';
import { replaceBrokenJSON } from '../../core/inputFilters.ts';
import { inParts } from '../../core/lists.ts';
import { log } from '../../core/log.ts';
import { unpackRecords } from '../../core/packedTexts.ts';
import { isNullOrEmpty } from '../../core/text.ts';
import type { RequestedItem } from '../../database/case/caseInventoryItems.ts';
import { type PreferenceCard, physiciansPreference } from '../../database/lists/physiciansPreference.ts';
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
  type Needs,
  noChoice,
  noNeeds,
  type OpenCase,
  sameChoices,
} from './openCase.ts';
import { readIds, withProductSystems } from './productSystems.ts';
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
  return {
    ...noNeeds,
    ...(await readKits(openCase, card)),
    requestedItems: await resolveItems(openCase, items),
  };
}

/** What the case has from its card. To be asked before the case is for other people. */
export function cardNeeds(openCase: OpenCase): Promise<Needs> {
  openCase.cardNeeds ??= readCard({ ...openCase }, openCase.record.preference.id || usualCard).catch(
    (error: unknown) => {
      log(error);
      return noNeeds;
    },
  );
  return openCase.cardNeeds;
}

/**
 * The user's own entries, then those of the next card that are not among them. `isSameCard`: nor those that he has taken
 * out.
 */
function exchange<Need>(
  needs: readonly Need[],
  former: readonly Need[],
  next: readonly Need[],
  isSameCard: boolean,
  describe: (need: Need) => readonly [name: string, quantity: number],
): readonly Need[] {
  const brought = new Map(former.map(describe));
  const present = new Map(needs.map(describe));
  const own = needs.filter((need) => {
    const [name, quantity] = describe(need);
    return brought.get(name) !== quantity;
  });
  const ownNames = new Set(own.map((need) => describe(need)[0]));
  const isRemoved = (name: string) => isSameCard && brought.has(name) && !present.has(name);
  const added = next.filter((need) => {
    const [name] = describe(need);
    return !ownNames.has(name) && !isRemoved(name);
  });
  return [...own, ...added];
}

/** A card's note stands in lines of its own, below what the user has written. */
function exchangeNote(notes: string, former: string, next: string, isSameCard = false): string {
  const lines = `\n${notes}\n`;
  const isBrought = former !== '' && lines.includes(`\n${former}\n`);
  if (isSameCard && former === next && !isBrought) return notes;
  const own = isBrought ? lines.replace(`\n${former}\n`, '\n').trim() : notes;
  return `\n${own}\n`.includes(`\n${next}\n`) ? own : [own, next].filter(Boolean).join('\n');
}

function exchangeNeeds(
  record: CaseRecord,
  former: Needs,
  next: Needs,
  isSameCard: boolean,
): Partial<CaseRecord> {
  const systems = exchange(
    record.productSystems,
    former.productSystems,
    next.productSystems,
    isSameCard,
    ({ categoryId, id, quantity }) => [`${categoryId}||${id}`, quantity],
  );
  return {
    ...withProductSystems(record, systems),
    requestedItems: exchange(
      record.requestedItems,
      former.requestedItems,
      next.requestedItems,
      isSameCard,
      ({ inventoryItemId, qty }) => [String(inventoryItemId), qty],
    ),
    notes: exchangeNote(record.notes, former.notes, next.notes, isSameCard),
  };
}

/** By hand: the case then asks for what the card says, and for nothing else. */
export async function chooseCard(openCase: OpenCase, card: Named): Promise<void> {
  if (isSameId(card.id, openCase.record.preference.id)) return;
  const isSame = sameChoices(openCase);
  const [former, next] = await Promise.all([cardNeeds(openCase), readCard(openCase, card.id || usualCard)]);
  if (!isSame()) return;
  const { record } = openCase;
  openCase.cardNeeds = Promise.resolve(next);
  const values = {
    preference: Number(card.id) ? card : noChoice,
    requestedItems: next.requestedItems,
    ...withProductSystems(record, next.productSystems),
    notes: exchangeNote(record.notes, former.notes, next.notes),
  };
  changeCase(openCase, values, 'preferenceScr');
}

/** Without a physician or a procedure there is no card. */
async function readUsualCard(openCase: OpenCase, cards: readonly Named[]): Promise<Needs> {
  return cards.length > 0 ? readCard(openCase, usualCard) : noNeeds;
}

/**
 * After a hospital, physician or procedure was chosen. A stored case keeps what it asks for, unless the procedure is
 * another; but it cannot follow a card that is not for it.
 */
export async function getPhysicianPrefs(openCase: OpenCase, chosen: Partial<CaseRecord>): Promise<void> {
  const isOtherProcedure = chosen.procedure !== undefined;
  // Another hospital is no reason to bring anything back.
  const isSameCard = !isOtherProcedure && chosen.physician === undefined;
  const { physician, procedure, preference } = openCase.record;
  const hasSameChoices = sameChoices(openCase);
  // The user may have chosen a card himself meanwhile.
  const isSame = () => hasSameChoices() && openCase.record.preference === preference;
  try {
    const cards = physician.id && procedure.id ? await listCards(openCase) : [];
    if (isNewCase(openCase) || isOtherProcedure) {
      const [former, next] = await Promise.all([cardNeeds(openCase), readUsualCard(openCase, cards)]);
      if (!isSame()) return;
      openCase.cardNeeds = Promise.resolve(next);
      changeCase(openCase, {
        preference: noChoice,
        ...exchangeNeeds(openCase.record, former, next, isSameCard),
      });
    } else if (preference.id && !cards.some(({ id }) => isSameId(id, preference.id)) && isSame()) {
      changeCase(openCase, { preference: noChoice });
    }
  } catch (error) {
    // The case can do without a card.
    log(error);
  }
}
