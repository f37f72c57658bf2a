/** Draws what can cover every page: the two loading overlays and the toasts. Each call replaces the former drawing. */
import './overlays.css';
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { message } from './messages.ts';

interface Wait {
  /** The text while a case is being saved. Undefined for all other work. */
  readonly waitText: string | undefined;
  /** True if the wait is long, so that the user is asked for patience. */
  readonly isDelayed: boolean;
}

const hosts = new Map<string, HTMLElement>();

/** Returns the element with this id. Adds it to the end of the document when it is first needed. */
function host(name: string): HTMLElement {
  let element = hosts.get(name);
  if (!element) {
    element = document.createElement('div');
    element.id = name;
    document.body.append(element);
    hosts.set(name, element);
  }
  return element;
}

/** Does nothing in Node, where the tests run the logic without a page. */
function draw(name: string, markup: TemplateResult | typeof nothing): void {
  if (typeof document !== 'undefined') render(markup, host(name));
}

/** Draws the loading overlay, or removes it if there is no wait. */
export function drawLoadingOverlay(wait?: Wait): void {
  const text = wait?.isDelayed ? message('activityTimeout') : wait?.waitText;
  const id = wait?.waitText === undefined ? 'mainBackground' : 'caseDetailList_save_background';
  draw(
    'loadingOverlay',
    wait
      ? html`<div id=${id} class="background-loader" role="status">
          <div class="imgLoader"></div>
          ${text ? html`<p>${text}</p>` : nothing}
        </div>`
      : nothing,
  );
}

/** Places the toasts above a phone's keyboard and the page's buttons, whose height differs from page to page. */
export function placeToasts(): void {
  const toasts = hosts.get('toasts');
  if (!toasts) return;
  const footer = document.querySelector<HTMLElement>('.page.current > footer');
  const below = footer?.offsetHeight
    ? footer.getBoundingClientRect().top
    : document.getElementById('pages')?.getBoundingClientRect().bottom;
  toasts.style.bottom = `${innerHeight - (below ?? innerHeight)}px`;
}

export function drawToasts(texts: readonly string[]): void {
  draw('toasts', html`<div role="status">${texts.map((text) => html`<p class="toast">${text}</p>`)}</div>`);
  if (typeof document === 'undefined') return;
  const element = host('toasts');
  element.popover = 'manual';
  placeToasts();
  // Hiding and showing the popover puts it above a dialog that was opened since.
  // iPhones before iOS 17 have no popovers.
  element.hidePopover?.();
  if (texts.length > 0) element.showPopover?.();
}
