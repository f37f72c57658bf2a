/**
 * What every page is made of. A page's markup is rendered once, when the app starts. Its lists and other changing
 * parts are containers that the screen fills with lit-html's `render` from its records. Elements that carry a
 * label's key as class or id hold plain text only: the active labels replace it.
 */
import { html, nothing, type TemplateResult } from 'lit-html';

export interface Page {
  readonly id: string;
  readonly markup: TemplateResult;
}

/** A screen: its pages, and the operation that attaches their handlers, called once. */
export interface Screen {
  readonly pages: readonly Page[];
  readonly setUp: () => void;
}

interface HeaderParts {
  title: TemplateResult;
  /** Id of the button that leaves the page. */
  back?: string;
  /** One button at the right. */
  action?: TemplateResult;
}

/** The strip above the bar shows the customer's logo when the customer has one. */
export function pageHeader({ title, back, action }: HeaderParts): TemplateResult {
  return html`<header>
    <div class="background"><div class="trelvologo"></div></div>
    <div class="bar">
      ${back ? html`<button id=${back} class="back backCustom" type="button">Back</button>` : nothing}
      <h1>${title}</h1>
      ${action ?? nothing}
    </div>
  </header>`;
}

/** The element of that id. Every id in the code exists in some page, so a missing one is a fault of ours. */
export function element<Kind extends HTMLElement = HTMLElement>(id: string): Kind {
  const found = document.getElementById(id);
  if (!found) throw new Error(`There is no element "${id}"`);
  return found as Kind;
}

export const input = (id: string) => element<HTMLInputElement>(id);

/** Binds the one tap handler of a control, in place of an earlier one. */
export function onTap(id: string, handler: (event: MouseEvent) => void): void {
  element(id).onclick = handler;
}
