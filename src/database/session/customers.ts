/** The customers entered on this device, which of them is selected, and the single sign-on of each. */
import { localEntries } from '../../platform/localStorage.ts';
import { executeNonQuery, executeReader } from '../commands.ts';

const selectedKey = 'customerSelect';

export interface SingleSignOn {
  readonly customer: string;
  readonly ssoURL: string;
  /** Length of the session in seconds; empty after the user was reset. */
  readonly ssoTimeout: string;
  /** Epoch milliseconds; empty while no sign-on has been completed. */
  readonly lastLogin: string;
  readonly userId: string;
}

async function run(sql: string, ...values: readonly string[]): Promise<void> {
  await executeNonQuery('default', sql, values);
}

export const customers = {
  save: (customer: string) => run('INSERT OR REPLACE INTO customers (customer) VALUES (?)', customer),

  select: () => executeReader<{ customer: string }>('default', 'SELECT customer FROM customers'),

  deleteCust: (customer: string) => run('DELETE FROM customers WHERE customer = ?', customer),

  selected: (customer: string): void => localEntries.setItem(selectedKey, customer),

  /** Empty when none is selected. */
  getSelected: (): string => localEntries.getItem(selectedKey) ?? '',

  /** Forgets the customer's last session. */
  saveCustomerSSO: (customer: string, ssoURL: string, ssoTimeout: number) =>
    run(
      `INSERT OR REPLACE INTO ssodata (customer, ssoURL, ssoTimeout, lastLogin, userId)
       VALUES (?, ?, ?, '', '')`,
      customer,
      ssoURL,
      String(ssoTimeout),
    ),

  deleteCustomerSSO: (customer: string) => run('DELETE FROM ssodata WHERE customer = ?', customer),

  deleteAllCustomerSSO: () => run('DELETE FROM ssodata'),

  /** Ends the user's session and keeps the address. */
  deleteByCustomerUserSSO: (customer: string, userId: string) =>
    run(
      `UPDATE ssodata SET ssoTimeout = '', userId = '', lastLogin = '' WHERE customer = ? AND userId = ?`,
      customer,
      userId,
    ),

  async selectCustomerSSO(customer: string): Promise<SingleSignOn | null> {
    const sql = 'SELECT customer, ssoURL, ssoTimeout, lastLogin, userId FROM ssodata WHERE customer = ?';
    const [row] = await executeReader<SingleSignOn>('default', sql, [customer]);
    return row ?? null;
  },

  /** Records a completed sign-on, whoever signed on before. */
  updateSSOTimeOut: (customer: string, userId: string, ssoTimeout: number) =>
    run(
      'UPDATE ssodata SET ssoTimeout = ?, userId = ?, lastLogin = ? WHERE customer = ?',
      String(ssoTimeout),
      userId,
      String(Date.now()),
      customer,
    ),
};
