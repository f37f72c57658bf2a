/**
 * What every page of a case is made of: a page that shows the open case, names it in its header, and gives way when no
 * case is open. Its record holds the case beside what the page reads for itself.
 *
 * The row that leads to such a page stands in `caseFields.ts` and names it in `opens`. What locks a field is said in
 * `bl/case/lockedFields.ts`. Where one of many names is chosen, `pickerPage.ts` makes the page, and `itemSearch.ts` the
 * list from which items are taken into the case.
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
  /** As the page is for a case that has just been opened. */
  readonly record: Shown;
  /** Keys of labels, where the header says something else than the case's number and "Back". */
  readonly title?: string;
  readonly backText?: string;
  readonly backId: string;
  /** What the way back does. By itself it leads to the page before. */
  readonly back?: (openCase: OpenCase) => unknown;
  /** What stands at the right of the header. */
  readonly action?: (openCase: OpenCase, record: Readonly<NoInfer<Shown>>) => TemplateResult | undefined;
  /** Everything below the header. */
  readonly body: (openCase: OpenCase, record: Readonly<NoInfer<Shown>>) => TemplateResult;
  /** Reads what the page shows beside the case, each time it comes in. What cannot be read stays as it was. */
  readonly read?: (openCase: OpenCase) => Promise<Partial<NoInfer<Shown>>>;
  readonly shown?: () => unknown;
  readonly leave?: () => unknown;
  readonly unsaved?: (record: Readonly<NoInfer<Shown>>) => Unfinished | undefined;
  readonly notice?: ShowLine;
}

export interface CasePage<Shown> extends Page<Shown & Opened> {
  /** Leads to the page, which shows these values instead of those that it had. */
  open(openCase: OpenCase, values: Partial<Shown>): void;
  /** Reads anew what the page shows beside the case, after a change of it. */
  refresh(): Promise<void>;
}

/** In colour and with "*" while the server has not accepted a change. */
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
    // Another case may be open by now.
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
