/** The footer for signed-in users shows the customer code, such as "north". */
import { html } from 'lit-html';
import { currentSession } from '../database/session/currentSession.ts';

export const customerFooter = () =>
  html`<footer class="customerFooter">${currentSession.select().customer}</footer>`;
