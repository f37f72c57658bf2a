/** What can lie over every page: the two loading overlays and the toasts. Each call draws them as they are now. */
import './overlays.css';
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { message } from './messages.ts';

interface Wait {
  /** What is awaited while a case is being saved. */
  readonly waitText: string | undefined;
  /** The wait is long: the user is asked for patience. */
  readonly isDelayed: boolean;
}

const hosts = new Map<string, HTMLElement>();

/** The element of that name at the end of the document, made when it is first needed. */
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

/** Logic that runs under Node has no page to cover. */
function draw(name: string, markup: TemplateResult | typeof nothing): void {
  if (typeof document !== 'undefined') render(markup, host(name));
}

/** Without a wait nothing lies over the pages. */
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

/** Above the buttons at the foot of the page, and above a phone's keyboard. Each page has others. */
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
  // Shown anew each time, so that it also lies above a dialog that was opened since.
  // An iPhone before iOS 17 cannot do that.
  element.hidePopover?.();
  if (texts.length > 0) element.showPopover?.();
}
