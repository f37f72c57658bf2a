/** Draws the loading overlay, which covers the page during a wait, and the toasts, which are short messages. */
import './overlays.css';
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { message } from './messages.ts';

interface Wait {
  /** The text that is shown while a case is being saved. */
  readonly waitText: string | undefined;
  /** True if the wait is long. The overlay then asks the user to be patient. */
  readonly isDelayed: boolean;
}

const hosts = new Map<string, HTMLElement>();

/** Returns the element with this id. The first call creates the element. */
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

/** Draws into the element with this id. Does nothing in Node, where the tests run without a page. */
function draw(name: string, markup: TemplateResult | typeof nothing): void {
  if (typeof document !== 'undefined') render(markup, host(name));
}

/** Draws the loading overlay, or removes it if `wait` is undefined. */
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

/** Moves the toasts above the phone's keyboard and above the buttons at the foot of the page. */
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
  // Hiding and showing the toasts moves them above a dialog that was opened in the meantime. iPhones before iOS 17 do
  // not have these functions.
  element.hidePopover?.();
  if (texts.length > 0) element.showPopover?.();
}
