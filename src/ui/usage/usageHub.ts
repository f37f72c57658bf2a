/** The first page of a case's usage. It opens the pages for adding items, and the list of the added items. */
import './usage.css';
import { html } from 'lit-html';
import { type CaseSummary, noSummary, readCaseSummary } from '../../bl/case/caseSummary.ts';
import { isCaseLocked } from '../../bl/case/lockedFields.ts';
import { completeAddItems, nowhere, usageChoices } from '../../bl/usage/usageChoices.ts';
import { label } from '../../core/labels.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { usageState } from '../case/caseFields.ts';
import { casePage } from '../case/casePage.ts';
import { classLabel, tapRow } from '../rows.ts';
import { openSelectionType } from './selectionType.ts';

export const usageHubPage = casePage({
  id: 'caseDetailList_usage',
  record: { summary: noSummary as CaseSummary },
  backId: 'backBtnCaseDetailList_usage',
  body(openCase, { summary }) {
    const isGreyed = isCaseLocked(openCase);
    return html`<div class="content">
      <h2 class="a_add_usage">${label('a_add_usage')}</h2>
      <ul class="list">
        ${tapRow({
          id: 'lnkUsageAddItems',
          name: classLabel('lbl_add_items'),
          kind: 'next',
          isGreyed,
          onTap: () => pageFramework.goToLeft('#caseDetailList_usage_locations'),
        })}
        ${tapRow({
          id: 'lnkUsageSelectItems',
          name: classLabel('lbl_select_items'),
          kind: 'next',
          isGreyed,
          onTap: () => openSelectionType(openCase, summary.kits > 0),
        })}
      </ul>
      <h2 class="a_view_usage">${label('a_view_usage')}</h2>
      <ul class="list">
        ${tapRow({
          id: 'lnkUsageCart',
          name: classLabel('lbl_usage_list_and_signatures'),
          value: usageState(openCase, summary),
          kind: 'next',
          onTap: () => pageFramework.goToLeft('#caseDetailList_usage_list'),
        })}
      </ul>
    </div>`;
  },
  async read(openCase) {
    // Reset the addresses, because a user who returns to this page no longer needs the last addresses.
    usageChoices(openCase).addItems = nowhere;
    const [summary] = await Promise.all([readCaseSummary(openCase), completeAddItems(openCase)]);
    return { summary };
  },
});
