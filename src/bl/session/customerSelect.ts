/** The customers from which the user chooses before signing in. */
import { customers } from '../../database/session/customers.ts';
import { manualDownload } from '../../database/sync/manualDownload.ts';
import { localEntries } from '../../platform/localStorage.ts';

export const customerSelect = {
  get: customers.select,
  newCustomer: customers.save,
  removeSelectedCustomer: customers.deleteCust,

  /** An empty text clears the choice. Another customer has another logo, or none. */
  selectedCustomer(customer: string): void {
    if (customer !== customers.getSelected()) localEntries.removeItem('logo');
    customers.selected(customer);
  },

  /** A download that the user had started by hand belongs to the sign-in before, so it is forgotten here. */
  getSelectedCustomer(): string {
    manualDownload.set(false);
    return customers.getSelected();
  },
};
