/** The foot of the pages on which a user is signed in names the customer whose data they show. */
import { html } from 'lit-html';
import { currentSession } from '../database/session/currentSession.ts';

export const customerFooter = () =>
  html`<footer class="customerFooter">${currentSession.select().customer}</footer>`;
