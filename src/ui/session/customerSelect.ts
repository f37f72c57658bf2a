/** The page on which the user chooses a company ("customer") before signing in, or enters the code of a new company. */
import { html, nothing } from 'lit-html';
import { customerSelect } from '../../bl/session/customerSelect.ts';
import { tryCatch } from '../../core/dialogs.ts';
import { failingWith } from '../../core/failures.ts';
import { label } from '../../core/labels.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { textField } from '../fields.ts';
import { type Page, page, pageHeader } from '../page.ts';
import { classLabel } from '../rows.ts';

interface Customers {
  /**
   * If this is empty, the view leaves out the list together with its heading, and only the form
   * for a new code remains.
   */
  known: readonly string[];
  /**
   * Must equal a known code exactly for its row to be marked. Otherwise no row is marked.
   */
  selected: string;
  /** The text in the field for a new code. */
  newCustomer: string;
}

/** True for the second tap of a double tap, which must not delete the next row. */
const isSecondTap = ({ detail }: MouseEvent) => detail > 1;

/**
 * The two buttons lie side by side, so a tap on ✕ does not also choose the company. A press by key
 * has the `detail` 0 and a single click 1, so both delete, but a click with 2 does nothing.
 */
const customerRow = (customer: string, isSelected: boolean) => html`
  <li data-customer=${customer} class=${isSelected ? 'row selected' : 'row'}>
    <button class="selectCustomer" type="button" @click=${() => choose(customer)}>${customer}</button>
    <button class="deleteCustomer icon" type="button" aria-label="Delete ${customer}"
      @click=${(event: MouseEvent) => isSecondTap(event) || tryCatch(() => remove(customer))}>✕</button>
  </li>`;

/**
 * The button is disabled only while the field is blank. A text such as "!!" enables it, and
 * `addCustomer` then finds no usable character and stops.
 */
function view({ known, selected, newCustomer }: Customers) {
  return html`
    ${pageHeader({
      title: classLabel('lbl_sign_in'),
      back: { id: 'backBtnCustomerSelect', onTap: () => pageFramework.goToLeft('#login') },
    })}
    <div id="customerSelectScrollWrapper" class="content">
      ${
        known.length > 0
          ? html`<h2 id="lbl_select_customer">${label('lbl_select_customer')}</h2>
            <ul id="ulCustomerSelect" class="list">
              ${known.map((customer) => customerRow(customer, customer === selected))}
            </ul>`
          : nothing
      }
      <h2 id="lbl_new_customer">${label('lbl_new_customer')}</h2>
      <form id="newCustomerForm" @submit=${submit}>
        <ul class="list">
          <li class="row">
            <input id="txtCustomer" maxlength="25" placeholder=${label('lbl_customer')} autocapitalize="off"
              autocorrect="off" spellcheck="false" enterkeyhint="done"
              aria-labelledby="lbl_new_customer"
              ${textField({ value: newCustomer, onType: (text) => customerSelectPage.change({ newCustomer: text }) })} />
          </li>
        </ul>
        <p id="lbl_new_customer_rule" class="hint">${label('lbl_new_customer_rule')}</p>
        <button id="btnCustomerSelect" class="primary" type="submit" ?disabled=${newCustomer.trim() === ''}>
          ${label('btnCustomerSelect')}
        </button>
      </form>
    </div>
  `;
}

/**
 * Used by the rows and by `addCustomer`. The selection must come before the navigation, because
 * the sign-in page reads the selected company when it opens.
 */
function choose(customer: string): void {
  customerSelect.selectedCustomer(customer);
  pageFramework.goToLeft('#login');
}

async function loadCustomers(): Promise<void> {
  const customers = await customerSelect.get();
  // Leaves `newCustomer` out, so a text typed while the list loads is kept.
  customerSelectPage.change({
    known: customers.map(({ customer }) => customer),
    selected: customerSelect.getSelectedCustomer(),
  });
}

/** Deletes a company from the list. The data of the company stay on the device. */
async function remove(customer: string): Promise<void> {
  await customerSelect.removeSelectedCustomer(customer);
  // Clears the selection whichever row was deleted, so the user has to choose again. This comes
  // before the reload, which reads the selection to mark a row.
  customerSelect.selectedCustomer('');
  await loadCustomers();
}

async function addCustomer(): Promise<void> {
  // Lower case comes first, because the pattern drops capitals: "Acme Corp!" becomes "acmecorp",
  // but in the other order it would become "cmeorp".
  const customer = customerSelectPage.record.newCustomer.toLowerCase().replace(/[^a-z0-9_-]/g, '');
  if (!customer) return;
  // If this rejects, the steps below are skipped, so the text stays in the field for another try
  // and the selection does not change.
  await failingWith([1036, 'msgErrorCreatingCustomer'], () => customerSelect.newCustomer(customer));
  // The record outlasts the visit and `loadCustomers` does not reset this text, so without this
  // step the old code would still be in the field next time.
  customerSelectPage.change({ newCustomer: '' });
  choose(customer);
}

function submit(event: Event): void {
  // Without this, the browser would submit the form itself and load the document again.
  event.preventDefault();
  void tryCatch(addCustomer);
}

export const customerSelectPage: Page<Customers> = page({
  id: 'customerSelect',
  record: { known: [], selected: '', newCustomer: '' },
  view,
  arrive: loadCustomers,
});
