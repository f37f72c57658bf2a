/** Reads the settings of the signed-in user's branches, and counts what the device has stored for the user. */
import type { Id } from '../../core/id.ts';
import { log } from '../../core/log.ts';
import { clearDatabase } from '../../database/clearing.ts';
import { countRows } from '../../database/countRows.ts';
import type { CustomerTable } from '../../database/schema/tables.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { login } from '../../database/session/login.ts';
import { settings as settingsTable } from '../../database/settings/settings.ts';
import { type CustomerSettings, isOn, readCustomerSettings } from './customerSettings.ts';

async function readForUser<T>(read: (userId: Id) => Promise<T>): Promise<T> {
  const { userId } = currentSession.select();
  try {
    return await read(userId);
  } catch (error) {
    log(`The settings of user ${userId} cannot be read.`, error);
    throw error;
  }
}

const countIds = (text: string | null | undefined) => (text ? text.split(',').length : 0);

/** The lists whose entries the settings page counts, with the names of their tables. */
const countedTables = {
  prodSystemCats: 'prodSystemCats',
  productSystems: 'productSystems',
  caseStatusCodes: 'caseStatusCodes',
  caseShipmentStatusCodes: 'caseShipmentStatusCodes',
  kitStatusCodes: 'kitStatusCodes',
  priceExceptionCodes: 'priceExceptionCodes',
  businessSettings: 'businessSettings',
  warehouseAddresses: 'addresses',
  warehouses: 'warehouses',
  salesReps: 'salesReps',
  hospitals: 'hospitals',
  physicians: 'physicians',
  procedures: 'procedures',
  cases: 'caseHeaders',
  inventoryItems: 'inventoryItem',
  gtinToInventoryItems: 'gtinToInventoryItem',
  replShipMethods: 'replenShippingMethods',
  shipMethods: 'shippingMethods',
  coverageReps: 'coverageReps',
  caseEditRestrictions: 'userPreferences',
} as const satisfies Record<string, CustomerTable>;

/** Contains the number of entries of each list, not the entries. */
export interface UserSettings extends Record<keyof typeof countedTables, number> {
  userName: string;
  customer: string;
  caseIdentifierEnabled: boolean;
  userRoles: number;
  /** The number of kits, and in parentheses the number of their items, for example "4 (37)". */
  kits: string;
}

export const settings = {
  /** Returns the settings of the user's first branch. */
  getCustomerSettings: (): Promise<CustomerSettings> =>
    readForUser(async (userId) => readCustomerSettings(await settingsTable.select(userId))),

  getCustomerSettingsByBranchId: (branchId: Id): Promise<CustomerSettings> =>
    readForUser(async (userId) =>
      readCustomerSettings(await settingsTable.selectByBranchId(userId, branchId)),
    ),

  getBranchIdByUserId: (): Promise<number[]> => readForUser(settingsTable.getBranchIdByUserId),

  isCaseIdentifierEnabled: (): Promise<boolean> =>
    readForUser(async (userId) => isOn((await login.select(userId)).caseIdentifierEnabled)),

  async getUserSettings(): Promise<UserSettings> {
    const { userId, userName, customer } = currentSession.select();
    const [{ roles, caseIdentifierEnabled }, kits, kitItems, ...counts] = await Promise.all([
      login.select(userId),
      countRows('assignedKits', userId),
      countRows('kitItems', userId),
      ...Object.values(countedTables).map((table) => countRows(table, userId)),
    ]);
    const lists = Object.keys(countedTables).map((name, position) => [name, counts[position]]);
    return {
      userName,
      customer,
      caseIdentifierEnabled: isOn(caseIdentifierEnabled),
      userRoles: countIds(roles),
      kits: `${kits} (${kitItems})`,
      ...(Object.fromEntries(lists) as Record<keyof typeof countedTables, number>),
    };
  },

  /** Returns false instead of rejecting, because the reset continues anyway. */
  async clearDatabase(): Promise<boolean> {
    try {
      await clearDatabase();
      return true;
    } catch (error) {
      log('The local databases cannot be cleared.', error);
      return false;
    }
  },
};
