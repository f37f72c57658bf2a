/** The customers that the user can choose on this device. A customer must be chosen before signing in. */
import { customers } from '../../database/session/customers.ts';
import { manualDownload } from '../../database/sync/manualDownload.ts';
import { localEntries } from '../../platform/localStorage.ts';

export const customerSelect = {
  get: customers.select,
  newCustomer: customers.save,
  removeSelectedCustomer: customers.deleteCust,

  /**
   * Selects a customer, or none if the text is empty. Also deletes the stored logo, which belongs to the old customer.
   */
  selectedCustomer(customer: string): void {
    if (customer !== customers.getSelected()) localEntries.removeItem('logo');
    customers.selected(customer);
  },

  /**
   * Returns the selected customer, or an empty text. Also forgets that the user of the last sign-in has opened the
   * download list from the settings.
   */
  getSelectedCustomer(): string {
    manualDownload.set(false);
    return customers.getSelected();
  },
};
