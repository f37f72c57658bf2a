/**
 * The preference cards that the server has: the product systems and items that a physician wants for a procedure. A
 * card applies to one hospital or to all, and to one branch or to all.
 */
import type { Id } from '../../core/id.ts';
import { executeNonQuery, executeReader } from '../commands.ts';
import { referenceTable } from '../referenceTable.ts';

export interface PreferenceCard {
  /** The name, the id and the server's reference (`crossPhysicianId`) of the physician. */
  readonly fullName: string;
  readonly id: Id;
  readonly crossPhysicianId: string;
  readonly procedureId: Id | null;
  /** An empty text or 0 means every hospital. */
  readonly hospitalId: Id | null;
  readonly note: string | null;
  /** The product systems of the card, as id, quantity and category id: "411||1||302~~412||1||302". */
  readonly productSystemId: string | null;
  /** The items of the card, as id and quantity: "10001||2~~10007||1". */
  readonly inventoryItems: string | null;
  /** An empty text means every branch. */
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

/** The id of a preference card, and the case to which the card must apply. */
interface CardChoice {
  readonly userId: Id;
  readonly physicianId: Id;
  readonly branchId: Id;
  readonly hospitalId: Id;
  readonly procedureId: Id;
  readonly physicianPreferenceId: Id;
}

/**
 * Returns undefined if the card does not apply to the case. If the card has one row for the hospital of the case and
 * another row for all hospitals, returns the hospital's row.
 */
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

  /** Rejects if the physician already has the card. */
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

  /** Returns 1 if the card is stored, so that it must be updated, and 0 if it must be added. */
  async selectCountorUpdate(userId: Id, physicianPreferenceId: Id): Promise<number> {
    const sql = `
      SELECT count(DISTINCT physicianPreferenceId) AS count FROM physiciansPreference
      WHERE userId = ? AND physicianPreferenceId = ?`;
    const [row] = await executeReader<{ count: number }>('customer', sql, [userId, physicianPreferenceId]);
    return row?.count ?? 0;
  },

  /** Returns the cards that apply to a case, sorted by name. Cards without a name come first. */
  selectPreferenceName(
    physicianId: Id,
    branchId: Id,
    userId: Id,
    hospitalId: Id | null | undefined,
    procedureId: Id,
  ): Promise<{ preferenceName: string | null; physicianPreferenceId: number }[]> {
    // If a card has several rows, `max` selects the name in the hospital's own row, as `findCard` does.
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

  /** Returns an empty text if the card does not apply to the case. */
  async selectInvItems(choice: CardChoice): Promise<string> {
    return (await findCard(choice))?.inventoryItems ?? '';
  },

  /** Returns undefined if the card does not apply to the case. */
  selectPreferenceProductSystem: (
    choice: CardChoice,
  ): Promise<Pick<PreferenceCard, 'productSystemId' | 'note'> | undefined> => findCard(choice),
};
