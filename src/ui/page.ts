/**
 * A page has one record with everything that it shows, and `view` draws the whole page from that record. Handlers
 * change the record and draw the page again. No values are read back from the page, except text that is being typed.
 *
 * At sign-out, all records are reset. Data that a module stores elsewhere must be deleted at `onScreen.signedOut`.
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
  /** The record at the start of the app. */
  readonly record: NoInfer<Shown>;
  readonly view: (record: Readonly<NoInfer<Shown>>) => TemplateResult;
  /** Called when the page opens, to update the record. If data arrive later, the page must be drawn again. */
  readonly arrive?: () => unknown;
  /** Called when the page has opened and its animation has ended. */
  readonly shown?: () => unknown;
  readonly leave?: () => unknown;
  /** True if the user would lose an entry by leaving the page. Not needed for the pages of a case. */
  readonly isEntering?: (record: Readonly<NoInfer<Shown>>) => boolean;
  /** Describes the unsaved entries. If the user is signed out before saving, the next sign-in shows the description. */
  readonly unsaved?: (record: Readonly<NoInfer<Shown>>) => Unfinished | undefined;
  /** Shows a message as a line instead of a dialog, on pages for scanning. */
  readonly notice?: ShowLine;
}

export interface Page<Shown = unknown> {
  readonly id: string;
  readonly record: Shown;
  view(record: Readonly<Shown>): TemplateResult;
  /** Does nothing while another page is open, because each page is drawn when it opens. */
  draw(): void;
  change(values: Partial<Shown>): void;
  isEntering(): boolean;
  /** Creates the element of the page. Called once. */
  setUp(pages: HTMLElement): void;
}

/**
 * Matches buttons and fields, but not the strips that load more rows. So a list that has only strips gets the focus
 * itself.
 */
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
    // Screen readers find the title by this id, and read it out when the page opens.
    const title = element.querySelector('h1');
    if (title) title.id = `${id}_title`;
    // Content without buttons and fields gets the focus itself, so that the keyboard can scroll it.
    for (const content of element.querySelectorAll<HTMLElement>('.content')) {
      if (content.querySelector(focusable)) content.removeAttribute('tabindex');
      else content.tabIndex = 0;
    }
  }

  /** Deletes the user's data at sign-out, because another user may sign in next. */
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
  readonly back?: { readonly id: string; readonly onTap: () => unknown; readonly text?: string } | undefined;
  /** The button at the right of the title. */
  readonly action?: TemplateResult | undefined;
}

/** The number of characters that fit between two buttons. A longer title gets its own line. */
const longTitle = 24;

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
