/** Physicians, and their preference cards: the items that a physician wants to have ready for a procedure. */
import { branches } from './branches.ts';
import { firstNames, lastNames } from './names.ts';

/**
 * `createPhysicians` makes these records, and `physicianEntries` copies all their fields into its
 * result, so a field added here also appears there.
 */
export interface Physician {
  readonly id: number;
  readonly fullName: string;
  /** 0 means every branch. */
  readonly branchId: number;
  /**
   * Empty for every fifth physician, so it cannot serve as a key.
   */
  readonly nationalProviderId: string;
}

export interface PreferenceCard {
  /**
   * Together with `cardId` this identifies a card, because card 0 exists once for each physician
   * who has cards.
   */
  readonly physicianId: number;
  /** The app applies card 0 without asking the user. */
  readonly cardId: number;
  readonly name: string;
  readonly procedureId: number;
  readonly hospitalId: number;
  /**
   * A text, unlike the numeric `branchId` of a physician.
   */
  readonly branchId: string;
  readonly note: string;
  /**
   * Entries are separated by "~~" and their values by "||". An entry begins with the id of a
   * product system and ends with the id of its category, as in 411 and 302.
   */
  readonly productSystems: string;
  readonly inventoryItems: string;
}

/**
 * Everything is derived from the index, so a larger count adds physicians at the end and leaves
 * the earlier ones as they were.
 */
export function createPhysicians(count: number): Physician[] {
  return Array.from({ length: count }, (_, index) => {
    const first = firstNames[index % firstNames.length];
    // The factor 7 delays the first repetition of a pair of names.
    const last = lastNames[(index * 7 + Math.floor(index / 100)) % lastNames.length];
    // Indexes 6, 13, 20 and so on get no branch, which becomes `branchId` 0 below.
    const branch = index % 7 === 6 ? undefined : branches[index % branches.length];
    return {
      id: 3001 + index,
      fullName: `${last}, ${first}`,
      branchId: branch?.branchId ?? 0,
      nationalProviderId: index % 5 === 4 ? '' : String(1_900_000_001 + 37 * index),
    };
  });
}

export function createPreferenceCards(physicians: readonly Physician[]): PreferenceCard[] {
  // Six physicians use the card ids 901 to 906. More than ten would reach 911, the id of the extra
  // card below.
  const cards = physicians.slice(0, 6).flatMap(({ id }, index): PreferenceCard[] => [
    {
      physicianId: id,
      cardId: 0,
      name: 'Usual',
      procedureId: 501,
      hospitalId: 0,
      branchId: '',
      note: 'Tourniquet off before closing.',
      productSystems: '401||1||301',
      inventoryItems: '',
    },
    {
      physicianId: id,
      cardId: 901 + index,
      name: 'Hip, uncemented, "no lip" liner',
      procedureId: 503,
      hospitalId: 0,
      branchId: '',
      note: "Lateral position; patient's left arm free.",
      productSystems: '411||1||302~~412||1||302',
      inventoryItems: '10001||2',
    },
  ]);
  // Finds nothing if there are no physicians. The extra card then has nothing to copy, and the
  // empty list is returned.
  const hip = cards.find(({ cardId }) => cardId === 901);
  // In one of the hospitals, the first physician has a different card.
  return hip
    ? [...cards, { ...hip, cardId: 911, name: 'Hip, Port Ellery', hospitalId: 2001, inventoryItems: '' }]
    : cards;
}

/** Returns the physicians with their cards, in groups of 200 physicians. */
export function physicianEntries(physicians: readonly Physician[], cards: readonly PreferenceCard[]) {
  // With 450 physicians there are three entries, of 200, 200 and 50.
  const entrySize = 200;
  const byId = new Map(physicians.map((physician) => [physician.id, physician]));
  return Array.from({ length: Math.ceil(physicians.length / entrySize) }, (_, entry) => {
    const members = physicians.slice(entry * entrySize, (entry + 1) * entrySize);
    // A card goes into the same entry as its physician. A card of a physician who is not in the
    // list is left out.
    const ids = new Set(members.map(({ id }) => id));
    return {
      physicianWS: members.map((physician) => ({
        ...physician,
        crossPhysicianId: `X${physician.id}`,
        physicianPrefsString: '',
        inventoryItemsString: '',
        preferenceName: '',
        physicianPreferenceId: 0,
      })),
      physicianPreferenceWS: cards
        .filter(({ physicianId }) => ids.has(physicianId))
        .map((card) => ({
          fullName: byId.get(card.physicianId)?.fullName ?? '',
          id: card.physicianId,
          crossPhysicianId: `X${card.physicianId}`,
          branchId: card.branchId,
          physicianPreferenceId: card.cardId,
          preferenceName: card.name,
          procedureId: card.procedureId,
          hospitalId: card.hospitalId,
          note: card.note,
          productSystemId: card.productSystems,
          inventoryItems: card.inventoryItems,
        })),
    };
  });
}
