/** The customers from which the user chooses before signing in. */
import { customers } from '../../database/session/customers.ts';
import { manualDownload } from '../../database/sync/manualDownload.ts';

export const customerSelect = {
  get: customers.select,
  newCustomer: customers.save,
  removeSelectedCustomer: customers.deleteCust,

  /** An empty text clears the choice. */
  selectedCustomer: customers.selected,

  /** A download that the user had started by hand belongs to the sign-in before, so it is forgotten here. */
  getSelectedCustomer(): string {
    manualDownload.set(false);
    return customers.getSelected();
  },
};
