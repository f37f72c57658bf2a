/** The foot of the pages on which a user is signed in names the customer whose data they show. */
import { html } from 'lit-html';
import { currentSession } from '../database/session/currentSession.ts';

export const customerFooter = html`<footer class="customerFooter"></footer>`;

/** In all pages at once: the customer changes only with a sign-in. */
export function showCustomer(): void {
  const { customer } = currentSession.select();
  for (const footer of document.querySelectorAll('.customerFooter')) footer.textContent = customer;
}
