/**
 * The preference cards: what a physician wants to have ready for a procedure. A card is for one hospital and one
 * branch, or for all of them. Every card here is known to the server.
 */
import type { Id } from '../../core/id.ts';
import { executeNonQuery, executeReader } from '../commands.ts';
import { referenceTable } from '../referenceTable.ts';

export interface PreferenceCard {
  /** Name, id and reference of the physician. */
  readonly fullName: string;
  readonly id: Id;
  readonly crossPhysicianId: string;
  readonly procedureId: Id | null;
  /** "" or 0: every hospital. */
  readonly hospitalId: Id | null;
  readonly note: string | null;
  /** Records joined by "~~", each of product system id, quantity and category id joined by "||". */
  readonly productSystemId: string | null;
  /** Records joined by "~~", each of item id and quantity joined by "||". */
  readonly inventoryItems: string | null;
  /** "": every branch. */
  readonly branchId: string;
  readonly preferenceName: string | null;
  /** The id of the card itself. */
  readonly physicianPreferenceId: Id;
}

const columns = [
  'fullName',
  'id',
  'crossPhysicianId',
  'procedureId',
  'hospitalId',
  'note',
  'productSystemId',
  'inventoryItems',
  'branchId',
  'preferenceName',
  'physicianPreferenceId',
] as const satisfies readonly (keyof PreferenceCard)[];

/** Names one preference card, and the case that it must apply to. */
interface CardChoice {
  readonly userId: Id;
  readonly physicianId: Id;
  readonly branchId: Id;
  readonly hospitalId: Id;
  readonly procedureId: Id;
  readonly physicianPreferenceId: Id;
}

/** Returns undefined if no such card applies to the case. A card of the hospital itself is preferred to a general one. */
async function findCard({
  userId,
  physicianId,
  branchId,
  hospitalId,
  procedureId,
  physicianPreferenceId,
}: CardChoice): Promise<Pick<PreferenceCard, 'productSystemId' | 'inventoryItems' | 'note'> | undefined> {
  const sql = `
    SELECT productSystemId, inventoryItems, note FROM physiciansPreference
    WHERE userId = ? AND id = ? AND branchId IN (?, '') AND procedureId = ? AND hospitalId IN (?, '', 0)
      AND physicianPreferenceId = ?
    ORDER BY hospitalId IN ('', 0), branchId = ''`;
  const values = [userId, physicianId, branchId, procedureId, hospitalId, physicianPreferenceId];
  const [card] = await executeReader<PreferenceCard>('customer', sql, values);
  return card;
}

export const physiciansPreference = {
  ...referenceTable<PreferenceCard>({
    table: 'physiciansPreference',
    columns,
    removeError: [1117, 'msgErrorDownloadingPhysicians'],
  }),

  /** Adds a card; rejects when the physician has it already. */
  async savePhysician(userId: Id, card: PreferenceCard): Promise<void> {
    const sql = `
      INSERT INTO physiciansPreference (userId, ${columns.join(', ')})
      VALUES (?, ${columns.map(() => '?').join(', ')})`;
    await executeNonQuery('customer', sql, [userId, ...columns.map((column) => card[column])]);
  },

  async updatePreferenceName(
    userId: Id,
    card: Pick<
      PreferenceCard,
      'preferenceName' | 'productSystemId' | 'inventoryItems' | 'note' | 'physicianPreferenceId'
    >,
  ): Promise<void> {
    const sql = `
      UPDATE physiciansPreference SET preferenceName = ?, productSystemId = ?, inventoryItems = ?, note = ?
      WHERE userId = ? AND physicianPreferenceId = ?`;
    const { preferenceName, productSystemId, inventoryItems, note, physicianPreferenceId } = card;
    const values = [preferenceName, productSystemId, inventoryItems, note, userId, physicianPreferenceId];
    await executeNonQuery('customer', sql, values);
  },

  /** 1 when the card is on the device, else 0: whether a saved card is to be updated or added. */
  async selectCountorUpdate(userId: Id, physicianPreferenceId: Id): Promise<number> {
    const sql = `
      SELECT count(DISTINCT physicianPreferenceId) AS count FROM physiciansPreference
      WHERE userId = ? AND physicianPreferenceId = ?`;
    const [row] = await executeReader<{ count: number }>('customer', sql, [userId, physicianPreferenceId]);
    return row?.count ?? 0;
  },

  /** The cards that apply to a case, by name; those without one come first. */
  selectPreferenceName(
    physicianId: Id,
    branchId: Id,
    userId: Id,
    hospitalId: Id | null | undefined,
    procedureId: Id,
  ): Promise<{ preferenceName: string | null; physicianPreferenceId: number }[]> {
    // Of several with one id, `findCard` gives the hospital's own.
    const sql = `
      SELECT physicianPreferenceId,
        CASE trim(name) WHEN '' THEN 'Unnamed' ELSE trim(name) END AS preferenceName
      FROM (
        SELECT physicianPreferenceId, preferenceName AS name, max(hospitalId NOT IN ('', 0))
        FROM physiciansPreference
        WHERE id = ? AND branchId IN (?, '') AND userId = ? AND hospitalId IN (?, '', 0) AND procedureId = ?
        GROUP BY physicianPreferenceId
      )
      ORDER BY lower(name)`;
    return executeReader('customer', sql, [physicianId, branchId, userId, hospitalId ?? '', procedureId]);
  },

  /** Returns the card's items as they are stored, or an empty text if no such card applies to the case. */
  async selectInvItems(choice: CardChoice): Promise<string> {
    return (await findCard(choice))?.inventoryItems ?? '';
  },

  /** Returns undefined if no such card applies to the case. */
  selectPreferenceProductSystem: (
    choice: CardChoice,
  ): Promise<Pick<PreferenceCard, 'productSystemId' | 'note'> | undefined> => findCard(choice),
};
