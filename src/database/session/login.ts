/** The login record of each user of the customer, which also lets the user sign in without a network. */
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
  /** A digest of what was entered at sign-in; the password itself is never stored. */
  readonly parameters: string;
  /** The newest app version that the server knew. */
  readonly build: string | null;
  readonly firstName: string | null;
  readonly lastName: string | null;
  readonly fullName: string | null;
  /** "Y" when the newest version is required. */
  readonly required: string | null;
  /** Role ids joined by ",". */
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

/** The first role decides: only sales representatives have sales to report, and POs to ask for. */
export const isSalesRep = (roles: LoginRecord['roles']): boolean => Number(roles?.split(',')[0]) === 1;

/** The form in which secrets are kept: good for comparing, not for reading. */
export const digest = (secret: string) => bytesToHex(md5(utf8ToBytes(secret)));

export const login = {
  /**
   * Opens the customer's database, which is made when the customer is new to the device, and records the
   * sign-in in it. `parameters` are the sign-in values joined by ",".
   */
  async save(record: LoginRecord): Promise<void> {
    const opening = createCustomer(record.customer);
    const stored = { ...record, parameters: digest(record.parameters) };
    const values = columns.map((column) => stored[column]);
    try {
      await executeNonQuery('customer', replaceInto('login', columns), values);
    } catch (error) {
      // Why a database could not be opened says more than that it is not open.
      throw (await opening) ?? error;
    }
    await historyLogin.save(record.userId, record.sessionId);
  },

  /** The user's record for the customer of the session; an empty one when there is none. */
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

  /** The record of the user who last signed in on line with exactly these values, if there is one. */
  async validateOffLineMode(parameters: string): Promise<LoginRecord | undefined> {
    const sql = 'SELECT * FROM login WHERE parameters = ?';
    const [record] = await executeReader<LoginRecord>('customer', sql, [digest(parameters)]);
    return record;
  },
};
