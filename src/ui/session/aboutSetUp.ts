/** Explains the choices of the sign-in preferences, each under a heading that opens and closes. */
import { html, type TemplateResult } from 'lit-html';
import { pageFramework } from '../../core/pageFramework.ts';
import { element, onTap, type Page, pageHeader } from '../page.ts';

const headings = ['lnkCaseDownloadsRep', 'lnkCaseDownloadsAppMode'] as const;

const section = (heading: (typeof headings)[number], title: TemplateResult, text: TemplateResult) => html`
  <li>
    <button id=${heading} class="row panelHeading" type="button" aria-expanded="false" aria-controls="${heading}Panel">
      ${title}<span class="value"></span>
    </button>
    <div id="${heading}Panel" class="panel" inert><div>${text}</div></div>
  </li>
`;

export const aboutSetUpPage: Page = {
  id: 'aboutSetUp',
  markup: html`
    ${pageHeader({
      title: html`<span class="lbl_about_set_up_header">Sign In Preferences Info</span>`,
      back: 'backBtnAboutSetUp',
    })}
    <div id="aboutSetUpScrollWrapper" class="content">
      <ul class="list">
        ${section(
          'lnkCaseDownloadsRep',
          html`<span class="lbl_rep_type">Rep Selection</span>`,
          html`
            <h3 class="lbl_sales_rep">Sales Rep</h3>
            <p class="lbl_sales_rep_explain">
              Downloads only cases where you are selected as Sales Rep.<br />*Note: Tech Reps who select the Sales
              Rep sign in preference will download cases for all linked reps.
            </p>
            <h3 class="lbl_all_linked_reps">All Linked Reps</h3>
            <p class="lbl_all_linked_reps_explain">
              Downloads all cases for all Sales Reps and Tech Reps linked to you. Also, downloads all cases where
              you are selected as either Sales Rep or Coverage Rep.
            </p>
            <h3 class="lbl_coverage_rep">Coverage Rep</h3>
            <p class="lbl_coverage_rep_explain">Downloads only cases where you are selected as Coverage Rep.</p>
          `,
        )}
        ${section(
          'lnkCaseDownloadsAppMode',
          html`<span class="lbl_app_mode">App Mode</span>`,
          html`<p class="lbl_caseDownloadsAppModeInfo">
            Off-line - Disables Internet connectivity.<br /><br />On-line - Enables Internet connectivity.
          </p>`,
        )}
      </ul>
    </div>
  `,
};

const openPanels = new Set<string>();

function showPanels(): void {
  for (const heading of headings) {
    element(heading).setAttribute('aria-expanded', String(openPanels.has(heading)));
    element(`${heading}Panel`).inert = !openPanels.has(heading);
  }
}

/** The page always opens with its panels closed. */
export function closePanels(): void {
  openPanels.clear();
  showPanels();
}

export function setupHandlersForAboutSetUp(): void {
  onTap('backBtnAboutSetUp', () => pageFramework.goBack());
  for (const heading of headings) {
    onTap(heading, () => {
      if (!openPanels.delete(heading)) openPanels.add(heading);
      showPanels();
    });
  }
}
