/**
 * The page that explains the sign-in preferences. The user opens and closes each explanation by a tap on its heading.
 */
import { html, type TemplateResult } from 'lit-html';
import { label } from '../../core/labels.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { type Page, page, pageHeader } from '../page.ts';
import { classLabel } from '../rows.ts';

/**
 * Each value is the id of a heading button and, with "Panel" added, the id of the text below it.
 * So a value must be unique among the ids in the document.
 */
type Panel = 'lnkCaseDownloadsRep' | 'lnkCaseDownloadsAppMode';

interface Explanations {
  /**
   * The panels open now. They are independent, so both can be open at once, and an empty list
   * means that all are closed.
   */
  open: readonly Panel[];
}

function toggle(panel: Panel): void {
  const { open } = aboutSetUpPage.record;
  // Builds a new list and leaves the old one unchanged. If only 'lnkCaseDownloadsRep' is open, a
  // tap on it gives an empty list, while a tap on the other heading gives both.
  aboutSetUpPage.change({
    open: open.includes(panel) ? open.filter((other) => other !== panel) : [...open, panel],
  });
}

/**
 * A closed text stays in the document, where `inert` keeps the focus and screen readers out of it.
 * `aria-controls` must match the id of the inner div.
 */
const section = (panel: Panel, isOpen: boolean, title: string, text: TemplateResult) => html`
  <li>
    <button id=${panel} class="row panelHeading" type="button" aria-expanded=${isOpen}
      aria-controls="${panel}Panel" @click=${() => toggle(panel)}>
      ${classLabel(title)}<span class="value"></span>
    </button>
    <div id="${panel}Panel" class="panel" ?inert=${!isOpen}><div>${text}</div></div>
  </li>
`;

/**
 * Both arguments are label keys that also serve as class names, so renaming a key changes the
 * class too.
 */
const explained = (name: string, explanation: string) => html`
  <h3 class=${name}>${label(name)}</h3>
  <p class=${explanation}>${label(explanation)}</p>`;

const view = ({ open }: Explanations) => html`
  ${pageHeader({
    title: classLabel('lbl_about_set_up_header'),
    back: { id: 'backBtnAboutSetUp', onTap: pageFramework.goBack },
  })}
  <div id="aboutSetUpScrollWrapper" class="content">
    <ul class="list">
      ${section(
        'lnkCaseDownloadsRep',
        open.includes('lnkCaseDownloadsRep'),
        'lbl_rep_type',
        html`
          ${explained('lbl_sales_rep', 'lbl_sales_rep_explain')}
          ${explained('lbl_all_linked_reps', 'lbl_all_linked_reps_explain')}
          ${explained('lbl_coverage_rep', 'lbl_coverage_rep_explain')}
        `,
      )}
      ${section(
        'lnkCaseDownloadsAppMode',
        open.includes('lnkCaseDownloadsAppMode'),
        'lbl_app_mode',
        html`<p class="lbl_caseDownloadsAppModeInfo">${label('lbl_caseDownloadsAppModeInfo')}</p>`,
      )}
    </ul>
  </div>
`;

/** Closes all explanations each time the page opens. */
export const aboutSetUpPage: Page<Explanations> = page({
  id: 'aboutSetUp',
  record: { open: [] },
  view,
  arrive: () => aboutSetUpPage.change({ open: [] }),
});
