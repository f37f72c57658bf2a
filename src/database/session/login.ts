/** The login record of each user of the customer. The record is also used to sign in without a network. */
import { md5 } from '@noble/hashes/legacy.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import type { Id } from '../../core/id.ts';
import { executeNonQuery, executeReader } from '../commands.ts';
import { createCustomer } from '../customerDatabase.ts';
import { replaceInto } from '../replaceInto.ts';
import { setColumns } from '../setColumns.ts';
import { currentSession } from './currentSession.ts';
import { historyLogin } from './historyLogin.ts';

export interface LoginRecord {
  readonly customer: string;
  readonly userId: Id;
  readonly sessionId: string;
  /** A digest of what the user has entered to sign in. The password itself is never stored. */
  readonly parameters: string;
  /** The newest app version that the server knew at the sign-in. */
  readonly build: string | null;
  readonly firstName: string | null;
  readonly lastName: string | null;
  readonly fullName: string | null;
  /** "Y" if the server requires the newest version. */
  readonly required: string | null;
  /** The ids of the user's roles with "," between them. */
  readonly roles: string | null;
  readonly salesRepIds: string | null;
  readonly caseIdentifierEnabled: number | null;
  readonly timeZone: string | null;
  readonly blankWarehouseAddressId: string | null;
  readonly country: string | null;
  readonly language: string | null;
  readonly variant: string | null;
  readonly localizationURL: string | null;
  readonly passwordLastSet: string | null;
}

const columns = [
  'customer',
  'userId',
  'sessionId',
  'parameters',
  'build',
  'firstName',
  'lastName',
  'fullName',
  'required',
  'roles',
  'salesRepIds',
  'caseIdentifierEnabled',
  'timeZone',
  'blankWarehouseAddressId',
  'country',
  'language',
  'variant',
  'localizationURL',
  'passwordLastSet',
] as const satisfies readonly (keyof LoginRecord)[];

/** True if the user's first role is sales representative. Only this role has sales reports and asks for missing POs. */
export const isSalesRep = (roles: LoginRecord['roles']): boolean => Number(roles?.split(',')[0]) === 1;

/** Returns the digest that is stored in place of a secret. A digest can be compared, but not read. */
export const digest = (secret: string) => bytesToHex(md5(utf8ToBytes(secret)));

export const login = {
  /**
   * Stores the login record in the customer's database, which is created for a new customer. `parameters` are the
   * values that the user has entered, with "," between them.
   */
  async save(record: LoginRecord): Promise<void> {
    const opening = createCustomer(record.customer);
    const stored = { ...record, parameters: digest(record.parameters) };
    const values = columns.map((column) => stored[column]);
    try {
      await executeNonQuery('customer', replaceInto('login', columns), values);
    } catch (error) {
      // If the database could not be opened, report the reason. `error` only says that no database is open.
      throw (await opening) ?? error;
    }
    await historyLogin.save(record.userId, record.sessionId);
  },

  /** Returns the user's record for the customer of the current session, or an empty object. */
  async select(userId: Id): Promise<Partial<LoginRecord>> {
    const sql = 'SELECT * FROM login WHERE customer = ? AND userId = ?';
    const values = [currentSession.select().customer, userId];
    const [record] = await executeReader<LoginRecord>('customer', sql, values);
    return record ?? {};
  },

  async update(customer: string, userId: Id, changes: Partial<LoginRecord>): Promise<void> {
    const { sql, values } = setColumns('login', changes);
    const where = 'WHERE customer = ? AND userId = ?';
    await executeNonQuery('customer', `UPDATE login SET ${sql} ${where}`, [...values, customer, userId]);
  },

  /** Returns the record of the user whose last online sign-in had exactly these values, or undefined. */
  async validateOffLineMode(parameters: string): Promise<LoginRecord | undefined> {
    const sql = 'SELECT * FROM login WHERE parameters = ?';
    const [record] = await executeReader<LoginRecord>('customer', sql, [digest(parameters)]);
    return record;
  },
};
