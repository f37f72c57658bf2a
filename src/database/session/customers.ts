/** The customers entered on this device, and which of them is selected. */
import { localEntries } from '../../platform/localStorage.ts';
import { executeNonQuery, executeReader } from '../commands.ts';

const selectedKey = 'customerSelect';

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

  deleteAllCustomerSSO: () => run('DELETE FROM ssodata'),
};
