/**
 * What every page is made of. A page holds one record with all that it shows, and `view` draws the whole page from it.
 * A handler changes the record and draws; nothing on the page is ever read back, but what is being typed.
 * `ui/session/customerSelect.ts` is the page to copy. Most of a page is tested by what it draws
 * (`test/logic/sessionPages.test.ts`), its way through the app by a journey in the browser.
 *
 * At a sign-out every page forgets its record; what a module keeps beside it goes with `onScreen.signedOut`.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import type { Unfinished } from '../bl/case/unfinishedWork.ts';
import { onScreen } from '../bl/onScreen.ts';
import { tryCatch } from '../core/dialogs.ts';
import { label } from '../core/labels.ts';
import { pageFramework } from '../core/pageFramework.ts';
import { settleText } from './fields.ts';
import { type ShowLine, setNoticeLine } from './notices.ts';
import { namePage, noteUnsaved } from './unsaved.ts';

interface Description<Shown> {
  readonly id: string;
  /** As the page begins when the app starts. */
  readonly record: NoInfer<Shown>;
  readonly view: (record: Readonly<NoInfer<Shown>>) => TemplateResult;
  /** Brings the record up to date before the page is drawn. What comes later, from a table or the server, draws anew. */
  readonly arrive?: () => unknown;
  /** The page stands still and can be used. */
  readonly shown?: () => unknown;
  readonly leave?: () => unknown;
  /** The user is entering something that would be lost with the page. Those of a case need not say so. */
  readonly isEntering?: (record: Readonly<NoInfer<Shown>>) => boolean;
  /** Names what the user has entered and only a button of the page saves, for when he is signed out before. */
  readonly unsaved?: (record: Readonly<NoInfer<Shown>>) => Unfinished | undefined;
  /** Adds a line for what comes up by itself, on a page where no dialog may stand in the way of the next scan. */
  readonly notice?: ShowLine;
}

export interface Page<Shown = unknown> {
  readonly id: string;
  readonly record: Shown;
  view(record: Readonly<Shown>): TemplateResult;
  /** Does nothing while another page is shown: each draws itself when it comes in. */
  draw(): void;
  /** Changes the record and draws. */
  change(values: Partial<Shown>): void;
  isEntering(): boolean;
  /** Makes the page's element and attaches its handlers. Called once. */
  setUp(pages: HTMLElement): void;
}

/** A strip at the end of a list is no way to its rows. */
const focusable = 'button:not(.pullStrip), input, select, textarea, a[href]';

export function page<Shown extends object>(description: Description<Shown>): Page<Shown> {
  const { id, record, view, arrive, shown, leave, isEntering, unsaved, notice } = description;
  if (unsaved) namePage(id, () => unsaved(record));
  const start = { ...record };
  let element: HTMLElement | undefined;
  let isShown = false;

  function draw(): void {
    if (!element || !isShown) return;
    render(view(record), element);
    noteUnsaved();
    // The page takes the focus when it comes in, and a screen reader then says its title.
    const title = element.querySelector('h1');
    if (title) title.id = `${id}_title`;
    // What holds nothing to press can be scrolled by keys only once it has the focus itself.
    for (const content of element.querySelectorAll<HTMLElement>('.content')) {
      if (content.querySelector(focusable)) content.removeAttribute('tabindex');
      else content.tabIndex = 0;
    }
  }

  /** The next user may be another one. */
  function forget(): void {
    if (!element || isShown) return;
    Object.assign(record, start);
    render(nothing, element);
  }

  return {
    id,
    record,
    view,
    draw,
    isEntering: () => isEntering?.(record) === true,

    change(values) {
      Object.assign(record, values);
      draw();
    },

    setUp(pages) {
      element = document.createElement('section');
      element.id = id;
      element.className = 'page';
      element.tabIndex = -1;
      element.setAttribute('aria-labelledby', `${id}_title`);
      pages.append(element);
      onScreen.labelsChanged.listen(draw);
      onScreen.signedOut.listen(forget);
      pageFramework.onPageStart(id, (direction) => {
        if (direction === 'out') settleText();
        isShown = direction === 'in';
        if (isShown) setNoticeLine(notice);
        void tryCatch(() => (isShown ? arrive : leave)?.());
        draw();
      });
      pageFramework.onPageEnd(id, (direction) => {
        if (direction === 'out') return;
        noteUnsaved();
        void tryCatch(() => shown?.());
      });
    },
  };
}

interface HeaderParts {
  readonly title: unknown;
  /** The button that leaves the page. */
  readonly back?: { readonly id: string; readonly onTap: () => unknown; readonly text?: string } | undefined;
  /** What stands at the right. */
  readonly action?: TemplateResult | undefined;
}

/** With more letters a title has no room between two buttons. */
const longTitle = 24;

/** The strip above the bar shows the customer's logo when the customer has one. */
export function pageHeader({ title, back, action }: HeaderParts): TemplateResult {
  return html`<header>
    <div class="background"><div class="trelvologo"></div></div>
    <div class=${typeof title === 'string' && title.length > longTitle ? 'bar long' : 'bar'}>
      ${
        back
          ? html`<button id=${back.id} class="back" type="button" @click=${back.onTap}>${back.text ?? label('backCustom')}</button>`
          : nothing
      }
      <h1>${title}</h1>
      ${action ?? nothing}
    </div>
  </header>`;
}
