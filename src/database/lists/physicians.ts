/**
 * The physicians of the user's branches, with one row for each branch. A physician whom the user has added from the
 * public registry has the registry number (NPI) as id, until the case is sent and the list is downloaded again.
 */
import type { Id } from '../../core/id.ts';
import { executeNonQuery, executeReader } from '../commands.ts';
import { idList } from '../idList.ts';
import { referenceTable } from '../referenceTable.ts';
import { currentSession } from '../session/currentSession.ts';
import { physiciansPreference } from './physiciansPreference.ts';

export interface PhysicianRecord {
  readonly fullName: string;
  readonly id: number;
  readonly crossPhysicianId: string;
  readonly nationalProviderId?: string | null;
  readonly physicianPrefsString?: string | null;
  readonly inventoryItemsString?: string | null;
  /** 0 means every branch. */
  readonly branchId: number;
  readonly preferenceName?: string | null;
  readonly physicianPreferenceId?: number | null;
}

export interface Physician {
  readonly userId: number;
  readonly fullName: string;
  readonly id: number;
  /** The server's reference for the physician. New preference cards also contain this reference. */
  readonly crossPhysicianId: string;
  readonly nationalProviderId: string | null;
}

const table = referenceTable<PhysicianRecord>({
  table: 'physicians',
  columns: [
    'fullName',
    'id',
    'crossPhysicianId',
    'nationalProviderId',
    ['physicianPrefs', 'physicianPrefsString'],
    ['inventoryItems', 'inventoryItemsString'],
    'branchId',
    'preferenceName',
    'physicianPreferenceId',
  ],
  removeError: [1117, 'msgErrorDownloadingPhysicians'],
});

export const physicians = {
  ...table,

  async remove(userId: Id): Promise<void> {
    await Promise.all([table.remove(userId), physiciansPreference.remove(userId)]);
  },

  /** Adds a physician whom the user has found in the public registry. */
  async save(userId: Id, fullName: string, providerId: Id, branchId: Id): Promise<void> {
    const sql = `
      INSERT INTO physicians (userId, fullName, id, crossPhysicianId, nationalProviderId, branchId)
      VALUES (?, ?, ?, '', ?, ?)`;
    const values = [userId, fullName, providerId, providerId, branchId || 0];
    await executeNonQuery('customer', sql, values);
  },

  select(
    userId: Id,
  ): Promise<(Physician & { physicianPrefs: string | null; inventoryItems: string | null })[]> {
    const sql = `
      SELECT userId, fullName, id, crossPhysicianId, nationalProviderId, physicianPrefs, inventoryItems
      FROM physicians WHERE userId = ?`;
    return executeReader('customer', sql, [userId]);
  },

  selectPhysicianById(userId: Id, physicianId: Id): Promise<Omit<Physician, 'nationalProviderId'>[]> {
    const sql = 'SELECT userId, fullName, id, crossPhysicianId FROM physicians WHERE userId = ? AND id = ?';
    return executeReader('customer', sql, [userId, physicianId]);
  },

  /** Returns the number in the public registry (NPI) from each of the physician's rows. */
  selectCrossPId(userId: Id, physicianId: Id): Promise<Pick<Physician, 'nationalProviderId'>[]> {
    const sql = 'SELECT nationalProviderId FROM physicians WHERE userId = ? AND id = ?';
    return executeReader('customer', sql, [userId, physicianId]);
  },

  async selectNewPId(userId: Id, providerId: Id): Promise<number | undefined> {
    const sql =
      'SELECT id FROM physicians WHERE userId = ? AND nationalProviderId = ? ORDER BY rowid LIMIT 1';
    const [row] = await executeReader<Physician>('customer', sql, [userId, providerId]);
    return row?.id;
  },

  /** Returns the physicians from a sales representative's `physicianIds` who work in this branch or in every branch. */
  selectPhysicianBySalesRepAndBranchId(
    physicianIds: string | null | undefined,
    branchId: Id,
  ): Promise<Physician[]> {
    const sql = `
      SELECT DISTINCT userId, fullName, id, crossPhysicianId, nationalProviderId FROM physicians
      WHERE userId = ? AND id IN (SELECT value FROM json_each(?)) AND branchId IN (?, 0)`;
    return executeReader('customer', sql, [currentSession.select().userId, idList(physicianIds), branchId]);
  },
};
