/** The page on which the user begins a new case and chooses its type. */
import { html } from 'lit-html';
import { beginCase, type CaseType, type Model } from '../../bl/case/newCase.ts';
import type { OpenCase } from '../../bl/case/openCase.ts';
import { label } from '../../core/labels.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { customerFooter } from '../customerFooter.ts';
import { type Page, page, pageHeader } from '../page.ts';
import { tapRow } from '../rows.ts';

interface Start {
  /** The page to which the user returns from the new case. */
  from: OpenCase['openedFrom'];
  model: Model | undefined;
}

async function begin(type: CaseType): Promise<void> {
  const { from, model } = postACasePage.record;
  try {
    await beginCase(type, from, model);
  } catch (cause) {
    throw new NumberedError(1030, String(cause), { cause });
  }
  // Forget the page of the former case, so that the case page is not scrolled down when it opens.
  pageFramework.forget('caseDetailList');
  pageFramework.goToLeft('#caseDetailList');
}

const types = [
  ['lbl_loaner_case', 'loaner'],
  ['lbl_consignment', 'consignment'],
] as const;

export const postACasePage: Page<Start> = page({
  id: 'postACase',
  record: { from: 'list', model: undefined },
  view: () => html`
    ${pageHeader({
      title: label('lbl_post_a_case'),
      back: { id: 'btnPostACaseBack', onTap: pageFramework.goBack },
    })}
    <div class="content">
      <h2 id="a_select_casetype">${label('a_select_casetype')}</h2>
      <ul class="list">
        ${types.map(([id, type]) => tapRow({ id, name: label(id), kind: 'next', onTap: () => begin(type) }))}
      </ul>
    </div>
    ${customerFooter()}
  `,
});

/** Without `model`, the new case is empty. */
export function postACase(from: OpenCase['openedFrom'], model?: Model): void {
  postACasePage.change({ from, model });
  pageFramework.goToLeft('#postACase');
}
