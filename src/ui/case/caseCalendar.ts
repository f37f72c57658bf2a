/** Shows the cases of one week. The cases are loaded from the server, because the device may not have all of them. */
import './caseList.css';
import type { Dayjs } from 'dayjs';
import { html } from 'lit-html';
import { loadSchedule, weeksFrom } from '../../bl/case/caseCalendar.ts';
import { today } from '../../bl/case/caseDays.ts';
import { defaultView } from '../../bl/case/caseViewSort.ts';
import { isOnline } from '../../bl/connectivity.ts';
import { underOverlay } from '../../core/background.ts';
import { packDate } from '../../core/dates.ts';
import { errorAlert } from '../../core/dialogs.ts';
import { failingWith } from '../../core/failures.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import type { ScheduledCase } from '../../synchronization/case/calendarHeadersDownload.ts';
import type { CaseWindow } from '../../synchronization/case/caseWindow.ts';
import { icons } from '../icons.ts';
import { type Page, page, pageHeader } from '../page.ts';
import { classLabel, emptyRow } from '../rows.ts';
import { type CasePlace, findPlace, focusCase, showDay } from './casePlace.ts';
import { caseRows, dayOf, type RowCase } from './caseRows.ts';
import { postACase } from './postACase.ts';
import { repLine } from './repLine.ts';
import { weekStrip } from './weekStrip.ts';

interface CaseCalendar {
  week: CaseWindow;
  /** The days that the refresh button loads: two weeks at first, and later only the week that is shown. */
  loaded: CaseWindow;
  /** Undefined until the server has answered. */
  cases: readonly RowCase[] | undefined;
  /** The days for which `cases` is complete. */
  known: CaseWindow | undefined;
  /** The day that the user has tapped, for example "2024||01||31". */
  chosenDay: string | undefined;
}

/** The position in the list at which the user has left the page. */
let left: CasePlace | undefined;

const dayKey = (day: Dayjs) => packDate(day, 'day');

const isIn = ({ start, end }: CaseWindow) => {
  const [first, last] = [packDate(start), packDate(end)];
  return ({ procDateTime }: RowCase) =>
    procDateTime !== null && procDateTime >= first && procDateTime <= last;
};

function weekRows({ week, cases, known, chosenDay }: CaseCalendar) {
  const isKnown = known && !week.start.isBefore(known.start) && !week.end.isAfter(known.end);
  return cases && isKnown
    ? caseRows(cases.filter(isIn(week)), { from: 'calendar', isByDay: true, chosenDay })
    : html`<ul class="list">${emptyRow([], 'lbl_not_loaded')}</ul>`;
}

const view = (record: CaseCalendar) => html`
  ${pageHeader({
    title: classLabel('lbl_calendar'),
    back: { id: 'btnCaseCalendarBack', onTap: () => pageFramework.goToRight('#home') },
  })}
  <div class="listed">${repLine(defaultView())}</div>
  <div id="caseCalendarScrollWrapper" class="content caseList">
    ${weekStrip({
      week: record.week,
      busyDays: new Set(record.cases?.map(dayOf)),
      chosenDay: record.chosenDay,
      onWeek: showWeek,
      onDay: chooseDay,
    })}
    <div id="caseCalendarMonth">${weekRows(record)}</div>
  </div>
  <footer class="tools">
    <button id="btnPostCaseCalendarView" type="button" aria-label=${label('lbl_post_case')}
      @click=${() => postACase('calendar')}>${icons.add}</button>
    <button id="btnRefreshCalendarView" type="button" aria-label="Refresh" @click=${refresh}>${icons.refresh}</button>
  </footer>
`;

function shown(scheduled: ScheduledCase) {
  const { id, procDateTime, caseStatusID, hospitalName, physicianName, branchName } = scheduled;
  const procedure = scheduled.procName ?? '';
  return { id, procDateTime, caseStatusID, hospitalName, physicianName, branchName, procedure };
}

async function refresh(): Promise<void> {
  if (!isOnline()) {
    void errorAlert(2086, message('msgErrorImagingInOfflineMode'));
    return;
  }
  const { loaded } = caseCalendarPage.record;
  await underOverlay(async () => {
    const schedule = await failingWith(message('msgErrorLoadingCases'), () => loadSchedule(loaded));
    // Ignore the answer if the user has chosen another week meanwhile.
    if (loaded !== caseCalendarPage.record.loaded) return;
    const cases = schedule.map(shown).sort((a, b) => (a.procDateTime < b.procDateTime ? -1 : 1));
    const isFirst = caseCalendarPage.record.cases === undefined;
    caseCalendarPage.change({ cases, known: loaded });
    if (isFirst) await showDay(dayKey(today().start));
    else if (left) focusCase(left);
  });
}

function chooseDay(day: Dayjs): Promise<void> {
  const chosenDay = dayKey(day);
  caseCalendarPage.change({ chosenDay });
  return showDay(chosenDay);
}

/** Shows the cases that are already loaded for the week, and then loads the week again. */
async function showWeek(week: CaseWindow): Promise<void> {
  caseCalendarPage.change({ week, loaded: week, chosenDay: undefined });
  document.getElementById('caseCalendarScrollWrapper')?.scrollTo({ top: 0 });
  await refresh();
}

/** Opens the calendar at the present week. A user who returns from a case sees the week that was shown before. */
export function openCaseCalendar(): void {
  const { start } = today();
  left = undefined;
  caseCalendarPage.change({
    week: weeksFrom(start),
    loaded: weeksFrom(start, 2),
    cases: undefined,
    chosenDay: undefined,
  });
  pageFramework.goToLeft('#caseCalendar');
}

export const caseCalendarPage: Page<CaseCalendar> = page({
  id: 'caseCalendar',
  record: {
    week: weeksFrom(today().start),
    loaded: weeksFrom(today().start, 2),
    cases: undefined,
    known: undefined,
    chosenDay: undefined,
  },
  view,
  arrive: refresh,
  leave() {
    left = findPlace();
  },
});
