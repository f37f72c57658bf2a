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

/** Calls `read` for the signed-in user. If `read` fails, logs the user's id, and throws the error again. */
async function readForUser<T>(read: (userId: Id) => Promise<T>): Promise<T> {
  const { userId } = currentSession.select();
  try {
    return await read(userId);
  } catch (error) {
    log(`The settings of user ${userId} cannot be read.`, error);
    throw error;
  }
}

/** Returns the number of ids in a text such as "2,7,11". */
const countIds = (text: string | null | undefined) => (text ? text.split(',').length : 0);

/** The settings page shows how many entries these lists have. The value is the name of the list's table. */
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

/** What the device has stored for the signed-in user. Contains the number of entries of each list, not the entries. */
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

  /** True if the user's cases have a field for an identifier of the patient. */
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

  /** Empties the local databases. Returns false if this fails. Does not reject, because the reset continues anyway. */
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
