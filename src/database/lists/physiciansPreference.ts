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

/** The hospital's own card goes before one for all. */
const findCard = `
  SELECT productSystemId, inventoryItems, note FROM physiciansPreference
  WHERE userId = ? AND id = ? AND branchId IN (?, '') AND procedureId = ? AND hospitalId IN (?, '', 0)
    AND physicianPreferenceId = ?
  ORDER BY hospitalId IN ('', 0), branchId = ''`;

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

  /** The card's items as they are stored; empty when no such card applies. */
  async selectInvItems(
    userId: Id,
    physicianId: Id,
    branchId: Id,
    hospitalId: Id,
    procedureId: Id,
    physicianPreferenceId: Id,
  ): Promise<string> {
    const values = [userId, physicianId, branchId, procedureId, hospitalId, physicianPreferenceId];
    const [card] = await executeReader<PreferenceCard>('customer', findCard, values);
    return card?.inventoryItems ?? '';
  },

  /** Mind the order: here the procedure comes before the hospital. */
  async selectPreferenceProductSystem(
    userId: Id,
    physicianId: Id,
    branchId: Id,
    procedureId: Id,
    hospitalId: Id,
    physicianPreferenceId: Id,
  ): Promise<Pick<PreferenceCard, 'productSystemId' | 'note'> | undefined> {
    const values = [userId, physicianId, branchId, procedureId, hospitalId, physicianPreferenceId];
    const [card] = await executeReader<PreferenceCard>('customer', findCard, values);
    return card;
  },
};
