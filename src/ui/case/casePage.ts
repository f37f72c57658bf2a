/**
 * Builds the pages of a case. Each page shows the open case, and has the case number in the header. If no case is open,
 * the home page is opened instead.
 *
 * `caseFields.ts` defines the rows that open these pages, and `bl/case/lockedFields.ts` the fields that are locked.
 * `pickerPage.ts` builds pages for choosing a name, and `itemSearch.ts` pages for adding items.
 */
import './case.css';
import { html, type TemplateResult } from 'lit-html';
import { currentCase, isNewCase, type OpenCase } from '../../bl/case/openCase.ts';
import type { Unfinished } from '../../bl/case/unfinishedWork.ts';
import { onScreen } from '../../bl/onScreen.ts';
import { tryCatch } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { log } from '../../core/log.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import type { ShowLine } from '../notices.ts';
import { type Page, page, pageHeader } from '../page.ts';

export interface Opened {
  openCase: OpenCase | undefined;
}

interface Description<Shown> {
  readonly id: string;
  /** The initial values, which are restored when another case is opened. */
  readonly record: Shown;
  /** The key of the label for the title. By default, the title is the case number. */
  readonly title?: string;
  /** The key of the label for the back button. */
  readonly backText?: string;
  readonly backId: string;
  /** By default, the back button returns to the previous page. */
  readonly back?: (openCase: OpenCase) => unknown;
  /** Draws what is at the right end of the header, for example a button. */
  readonly action?: (openCase: OpenCase, record: Readonly<NoInfer<Shown>>) => TemplateResult | undefined;
  /** Draws everything below the header. */
  readonly body: (openCase: OpenCase, record: Readonly<NoInfer<Shown>>) => TemplateResult;
  /** Reads values that are not part of the case, each time the page opens. After a failure, the old values stay. */
  readonly read?: (openCase: OpenCase) => Promise<Partial<NoInfer<Shown>>>;
  readonly shown?: () => unknown;
  readonly leave?: () => unknown;
  readonly unsaved?: (record: Readonly<NoInfer<Shown>>) => Unfinished | undefined;
  readonly notice?: ShowLine;
}

export interface CasePage<Shown> extends Page<Shown & Opened> {
  /** Opens the page with these values. All other values are reset to their initial values. */
  open(openCase: OpenCase, values: Partial<Shown>): void;
  /** Calls `read` again, and draws the new values. */
  refresh(): Promise<void>;
}

/** Draws the case number, in red and with "*" if the server has not accepted all changes yet. */
export const caseNumber = (openCase: OpenCase): TemplateResult =>
  html`<span class=${openCase.isUnsaved ? 'caseNumber unsaved' : 'caseNumber'}>${label('lbl_case_number')} <span
    class="caseDetailListID">${isNewCase(openCase) ? 0 : openCase.id}</span>${openCase.isUnsaved ? ' *' : ''}</span>`;

export function casePage<Shown extends object>(description: Description<Shown>): CasePage<Shown> {
  const { id, record, title, backText, backId, back = pageFramework.goBack } = description;
  const { action, body, read, shown, leave, unsaved, notice } = description;

  async function arrive(): Promise<void> {
    const openCase = currentCase.get();
    if (!openCase) {
      pageFramework.goToRight('#home');
      return;
    }
    if (openCase !== self.record.openCase) Object.assign(self.record, record, { openCase });
    await refresh();
  }

  async function refresh(): Promise<void> {
    const { openCase } = self.record;
    const values = openCase && (await read?.(openCase).catch(log));
    if (values && openCase === self.record.openCase) self.change(values as Partial<Shown & Opened>);
  }

  const self: Page<Shown & Opened> = page({
    id,
    record: { ...record, openCase: undefined },
    view(shownRecord) {
      const { openCase } = shownRecord;
      if (!openCase) return html``;
      return html`
        ${pageHeader({
          title: title ? label(title) : caseNumber(openCase),
          back: {
            id: backId,
            text: label(backText ?? 'backCustom'),
            onTap: () => tryCatch(() => back(openCase)),
          },
          action: action?.(openCase, shownRecord),
        })}
        ${body(openCase, shownRecord)}
      `;
    },
    arrive,
    ...(shown && { shown }),
    ...(leave && { leave }),
    ...(unsaved && { unsaved }),
    ...(notice && { notice }),
  });
  onScreen.caseChanged.listen(() => {
    const isSame = currentCase.get() === self.record.openCase;
    if (isSame) self.draw();
    else if (pageFramework.currentPage === id) return arrive();
  });
  onScreen.scansStored.listen(() => (pageFramework.currentPage === id ? refresh() : undefined));
  return {
    ...self,
    refresh,
    open(openCase, values) {
      Object.assign(self.record, record, values, { openCase });
      pageFramework.goToLeft(`#${id}`);
    },
  };
}
