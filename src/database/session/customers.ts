/** The customers entered on this device, and which of them is selected. */
import { localEntries } from '../../platform/localStorage.ts';
import { executeNonQuery, executeReader } from '../commands.ts';

const selectedKey = 'customerSelect';

/**
 * The beginning of a key in local storage, followed by the customer code. The entry exists while a user still has to be
 * signed out of the customer's sign-on page, and contains the address of this page.
 */
export const owedSignOutKey = 'owedSignOut';

async function run(sql: string, ...values: readonly string[]): Promise<void> {
  await executeNonQuery('default', sql, values);
}

/** The latest single sign-on at a customer. `userId` and `lastLogin` are empty if nobody has signed on. */
interface SignOnRow {
  readonly customer: string;
  readonly ssoURL: string;
  /** In seconds. */
  readonly ssoTimeout: string;
  /** In milliseconds since 1970. */
  readonly lastLogin: string;
  readonly userId: string;
}

export const customers = {
  save: (customer: string) => run('INSERT OR REPLACE INTO customers (customer) VALUES (?)', customer),

  select: () => executeReader<{ customer: string }>('default', 'SELECT customer FROM customers'),

  deleteCust: (customer: string) => run('DELETE FROM customers WHERE customer = ?', customer),

  selected: (customer: string): void => localEntries.setItem(selectedKey, customer),

  getSelected: (): string => localEntries.getItem(selectedKey) ?? '',

  /** Stores the address of the sign-on page. Deletes the user and the time of an earlier sign-on. */
  saveCustomerSSO: (customer: string, ssoURL: string, seconds: number) =>
    run(
      "INSERT OR REPLACE INTO ssodata (customer, ssoURL, ssoTimeout, lastLogin, userId) VALUES (?, ?, ?, '', '')",
      customer,
      ssoURL,
      String(seconds),
    ),

  async selectCustomerSSO(customer: string): Promise<SignOnRow | null> {
    const sql = 'SELECT * FROM ssodata WHERE customer = ?';
    const [row] = await executeReader<SignOnRow>('default', sql, [customer]);
    return row ?? null;
  },

  /** Stores the user, the time of a sign-on, and for how many seconds it is valid. */
  updateSSOTimeOut: (customer: string, userId: string, seconds: number) =>
    run(
      'UPDATE ssodata SET ssoTimeout = ?, userId = ?, lastLogin = ? WHERE customer = ?',
      String(seconds),
      userId,
      String(Date.now()),
      customer,
    ),

  deleteByCustomerUserSSO: (customer: string, userId: string) =>
    run(
      "UPDATE ssodata SET ssoTimeout = '', userId = '', lastLogin = '' WHERE customer = ? AND userId = ?",
      customer,
      userId,
    ),

  /** Deletes the users of all sign-ons. The addresses of the sign-on pages stay. */
  deleteAllUsersSSO: () => run("UPDATE ssodata SET ssoTimeout = '', userId = '', lastLogin = ''"),

  deleteCustomerSSO: (customer: string) => run('DELETE FROM ssodata WHERE customer = ?', customer),

  deleteAllCustomerSSO: () => run('DELETE FROM ssodata'),
};
