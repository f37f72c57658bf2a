/** What can lie over every page: the two loading overlays and the toasts. Each call draws them as they are now. */
import './overlays.css';
import { html, render, type TemplateResult } from 'lit-html';
import { message } from './messages.ts';

export interface OverlayState {
  readonly shown: boolean;
  /** The wait is long: the user is asked for patience. */
  readonly delayed: boolean;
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
function draw(name: string, markup: TemplateResult): void {
  if (typeof document !== 'undefined') render(markup, host(name));
}

export function drawMainOverlay({ shown, delayed }: OverlayState): void {
  draw(
    'loadingOverlay',
    html`<div id="mainBackground" class="background-loader" role="status" ?hidden=${!shown}>
      <div class="imgLoader"></div>
      <p class="imgLoaderText" ?hidden=${!delayed}>${message('activityTimeout')}</p>
    </div>`,
  );
}

export function drawCaseSaveOverlay({ shown, delayed }: OverlayState, waitText: string): void {
  draw(
    'caseSaveOverlay',
    html`<div id="caseDetailList_save_background" class="background-loader" role="status" ?hidden=${!shown}>
      <div class="imgLoaderCaseview"></div>
      <p id="waitForCompletion" ?hidden=${delayed}>${waitText}</p>
      <p class="imgLoaderCase" ?hidden=${!delayed}>${message('activityTimeout')}</p>
    </div>`,
  );
}

export function drawToasts(texts: readonly string[]): void {
  draw('toasts', html`<div role="status">${texts.map((text) => html`<p class="toast">${text}</p>`)}</div>`);
  if (typeof document === 'undefined') return;
  const element = host('toasts');
  element.popover = 'manual';
  // Shown anew each time, so that it also lies above a dialog that was opened since.
  element.hidePopover();
  if (texts.length > 0) element.showPopover();
}
