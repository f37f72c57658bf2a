/** The companies that the user can choose before signing in. */
import { customers } from '../../database/session/customers.ts';
import { manualDownload } from '../../database/sync/manualDownload.ts';
import { localEntries } from '../../platform/localStorage.ts';

export const customerSelect = {
  get: customers.select,
  newCustomer: customers.save,
  removeSelectedCustomer: customers.deleteCust,

  /** Selects a company, or none if the text is empty. Deletes the logo of the former company. */
  selectedCustomer(customer: string): void {
    if (customer !== customers.getSelected()) localEntries.removeItem('logo');
    customers.selected(customer);
  },

  /** Also forgets that the user of the last sign-in has opened the download list from the settings. */
  getSelectedCustomer(): string {
    manualDownload.set(false);
    return customers.getSelected();
  },
};
