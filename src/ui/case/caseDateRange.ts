/** The page on which the user chooses up to nine days. The cases of these days are then downloaded and listed. */
import { html } from 'lit-html';
import { allOrDays, countDays, today } from '../../bl/case/caseDays.ts';
import { refreshCases } from '../../bl/case/refreshCases.ts';
import { isOnline } from '../../bl/connectivity.ts';
import { underOverlay } from '../../core/background.ts';
import { errorAlert } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { caseWindow } from '../../synchronization/case/caseWindow.ts';
import { type DayRange, dayRangeRows } from '../dayRange.ts';
import { withNews } from '../notices.ts';
import { type Page, page, pageHeader } from '../page.ts';
import { classLabel } from '../rows.ts';
import { caseListPage } from './caseList.ts';

const mostDays = 9;

const view = ({ starts, ends }: DayRange) => html`
  ${pageHeader({
    title: classLabel('lbl_case_view'),
    back: { id: 'backBtnCaseViewCalendar', onTap: pageFramework.goBack },
    action: html`<button id="saveDateRange" class="action" type="button" ?disabled=${!starts || !ends}
      @click=${viewRange}>${label('lbl_view')}</button>`,
  })}
  <div class="content">
    <h2 id="lbl_select_date_range">${label('lbl_select_date_range')}</h2>
    <ul class="list">
      ${dayRangeRows({
        range: { starts, ends },
        startId: 'dateStarCustom',
        endId: 'dateEndCustom',
        onChange: (range) => caseDateRangePage.change(range),
      })}
    </ul>
  </div>
`;

async function viewRange(): Promise<void> {
  if (!isOnline()) {
    void errorAlert(1026, message('msgErrorNotAvailableOffline'));
    return;
  }
  const { starts, ends } = caseDateRangePage.record;
  const days = caseWindow(starts, ends);
  const isHere = pageFramework.thisVisit();
  await underOverlay(async () => {
    if (countDays(days) > mostDays) throw new NumberedError(1087, message('msgErrorCaseDateRange'));
    await withNews(
      () => '',
      async ({ notify }) => {
        const { listError } = await refreshCases('daterange', days);
        if (listError) void notify(listError);
        if (isHere()) caseListPage.change({ days: allOrDays(days) });
      },
    );
    // Open the list even if the download has failed. The list then shows the same days as before.
    if (isHere()) pageFramework.goToRight('#caseView');
  });
}

export const caseDateRangePage: Page<DayRange> = page({
  id: 'caseViewCalendar',
  record: { starts: '', ends: '' },
  view,
  arrive() {
    const day = today().start.format('YYYY-MM-DD');
    caseDateRangePage.change({ starts: day, ends: day });
  },
});
