/**
 * The page on which the user chooses whose cases are listed, and in which order. The back button applies the choice.
 */
import { html } from 'lit-html';
import { refreshView } from '../../bl/case/caseView.ts';
import { type CaseViewChoice, caseViewSort } from '../../bl/case/caseViewSort.ts';
import { isOnline } from '../../bl/connectivity.ts';
import { pickLists } from '../../bl/lists/pickLists.ts';
import { underOverlay } from '../../core/background.ts';
import { tryCatch } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { log } from '../../core/log.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import type { SortKey } from '../../database/case/caseViewSort.ts';
import { type Page, page, pageHeader } from '../page.ts';
import { choiceList, choiceRow, classLabel } from '../rows.ts';
import { caseListPage, showRefreshed } from './caseList.ts';

const keys: readonly (readonly [key: SortKey, name: string])[] = [
  ['C_procDateTime', 'lbl_date'],
  ['H_name', 'lbl_hospital'],
  ['C_patient', 'lbl_patient_name'],
  ['P_fullName', 'lbl_physician'],
  ['PR_name', 'lbl_procedure'],
];

const view = ({ sortBy, viewBy }: CaseViewChoice) => html`
  ${pageHeader({
    title: classLabel('btnCaseViewSort'),
    back: { id: 'backBtnSortCaseBy', onTap: () => tryCatch(apply), text: label('backBtnSortCaseBy') },
  })}
  <div id="sortCaseByScrollWrapper" class="content">
    ${choiceList(
      'lbl_sort_by',
      'ulCaseViewSortBy',
      keys.map(([key, name]) =>
        choiceRow({
          id: key,
          group: 'sortBy',
          name: html`<span>${label(name)}</span>`,
          isChosen: key === sortBy,
          onChoose: () => caseSortPage.change({ sortBy: key }),
        }),
      ),
    )}
    ${choiceList(
      'lbl_view_cases_for',
      'ulCaseViewViewBy',
      pickLists.viewBy.map(({ id, name }) =>
        choiceRow({
          id: `viewBy_${id}`,
          group: 'viewBy',
          name: html`<span>${name}</span>`,
          isChosen: String(id) === viewBy,
          onChoose: () => caseSortPage.change({ viewBy: String(id), isViewChosen: true }),
        }),
      ),
    )}
  </div>
`;

/** Stores the choice and opens the case list. If the user has changed whose cases are listed, downloads these cases. */
async function apply(): Promise<void> {
  const { viewBy, isViewChosen } = caseSortPage.record;
  const former = await caseViewSort.get();
  await caseViewSort.set(caseSortPage.record);
  pageFramework.goToRight('#caseView');
  const isOtherView = viewBy !== former.viewBy || isViewChosen !== former.isViewChosen;
  if (!isOtherView || viewBy === 'scheduled' || !isOnline()) return;
  await underOverlay(async () => {
    // The first call downloads the days from the user's preferences, and the second call the days of the list.
    const { days } = caseListPage.record;
    await refreshView(viewBy).catch(log);
    if (days) await refreshView(viewBy, days).catch(log);
    await showRefreshed();
  });
}

export const caseSortPage: Page<{ -readonly [Key in keyof CaseViewChoice]: CaseViewChoice[Key] }> = page({
  id: 'sortCaseBy',
  record: { sortBy: 'C_procDateTime', viewBy: '', isViewChosen: false },
  view,
  arrive: async () => caseSortPage.change(await caseViewSort.get()),
});
