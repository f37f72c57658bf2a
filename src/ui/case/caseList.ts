/**
 * The case list: the cases on the device, day by day. It begins with all of them, unless the user has just chosen a
 * date range, and can show some days, which the user moves into the past and the future.
 */
import './caseList.css';
import { html, nothing } from 'lit-html';
import { allOrDays, earlierDays, laterDays, today } from '../../bl/case/caseDays.ts';
import { caseView } from '../../bl/case/caseView.ts';
import { caseViewSort } from '../../bl/case/caseViewSort.ts';
import { type KnownDays, knownDays } from '../../bl/case/knownDays.ts';
import { refreshCases } from '../../bl/case/refreshCases.ts';
import { isOnline } from '../../bl/connectivity.ts';
import { onScreen } from '../../bl/onScreen.ts';
import { underOverlay } from '../../core/background.ts';
import { packDate } from '../../core/dates.ts';
import { errorAlert, showError } from '../../core/dialogs.ts';
import { failingWith } from '../../core/failures.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import type { ListedCase } from '../../database/case/caseList.ts';
import type { SortKey } from '../../database/case/caseViewSort.ts';
import { type CaseWindow, caseWindow } from '../../synchronization/case/caseWindow.ts';
import { textField } from '../fields.ts';
import { icons } from '../icons.ts';
import { withNews } from '../notices.ts';
import { type Page, page, pageHeader } from '../page.ts';
import { classLabel } from '../rows.ts';
import { setPullActions, withPullStrips } from '../scrollLists.ts';
import { type CasePlace, findPlace, showCase, showDay } from './casePlace.ts';
import { caseRows } from './caseRows.ts';
import { postACase } from './postACase.ts';
import { repLine } from './repLine.ts';

const wrapper = 'caseViewScrollWrapper';

interface CaseList {
  /** Nothing until they have been read. */
  cases: readonly ListedCase[] | undefined;
  /** Of which days the cases have been fetched. */
  known: KnownDays | undefined;
  sortBy: SortKey;
  /** Without days the list holds every case on the device. */
  days: CaseWindow | undefined;
  /** What the cases on the page were searched for. */
  search: string;
  /** Whose cases they are. */
  viewBy: string;
  isSearching: boolean;
  /** What is being typed. */
  searchText: string;
  /** To which the page scrolls when it comes in next; packed. Without one it is as the user left it. */
  dayToShow: string | undefined;
}

/** The row on top and the list in which it stood, when the user left the page. */
let left: { readonly list: string; readonly place: CasePlace | undefined } | undefined;

/** Where the user was before a search. */
let beforeSearch: CasePlace | undefined;

const isByDay = ({ sortBy }: Pick<CaseList, 'sortBy'>) => sortBy === 'C_procDateTime';

const dayText = (day: CaseWindow['start'] | undefined) => day?.format('ddd, MMM DD');

const searchRow = (searchText: string) => html`
  <form class="searchInput" @submit=${submitSearch}>
    <input id="txt_search" type="search" enterkeyhint="search" placeholder=${label('txt_search')}
      aria-label=${label('txt_search')}
      ${textField({ value: searchText, onType: (text) => caseListPage.change({ searchText: text }) })} />
    <button id="btnSearchFilter" class="plain" type="submit">${label('btnSearchFilter')}</button>
    <button id="btnSearchCancel" class="plain" type="button" @click=${closeSearch}>${label('btnSearchCancel')}</button>
  </form>`;

/** Whoever looks at a few cases must see that there are others. */
const searched = (search: string, days: CaseWindow | undefined) => html`
  <p class="searchInput">
    <span>“${search}”</span>
    <button class="plain" type="button" @click=${() => giveUpSearch(days)}>${label('btnSearchCancel')}</button>
  </p>`;

const view = ({ cases, known, sortBy, days, search, viewBy, isSearching, searchText }: CaseList) => html`
  ${pageHeader({
    title: classLabel('lbl_case_view'),
    back: { id: 'btnCaseViewBack', onTap: () => pageFramework.goToRight('#home') },
    action: html`<button id="btnCaseViewSort" class="action" type="button"
      @click=${() => pageFramework.goToLeft('#sortCaseBy')}>${label('btnCaseViewSort')}</button>`,
  })}
  <div class="listed">
    <span class="days"><span class="dateStart">${dayText(days?.start) ?? label('lbl_default')}</span> -
      <span class="dateEnd">${dayText(days?.end) ?? label('lbl_All_local_cases')}</span></span>
    ${repLine(viewBy)}
  </div>
  ${isSearching ? searchRow(searchText) : search ? searched(search, days) : nothing}
  <div id=${wrapper} class="content caseList">
    ${cases && withPullStrips(wrapper, caseRows(cases, { from: 'list', isByDay: isByDay({ sortBy }), known }))}
  </div>
  <footer class="tools">
    <button id="jumpToToday" type="button" @click=${showToday}>${label('lbl_jumpToToday')}</button>
    <button id="btnPostCase" type="button" aria-label=${label('lbl_post_case')}
      @click=${() => postACase('list')}>${icons.add}</button>
    <button id="btnSearch" type="button" aria-label=${label('txt_search')} aria-pressed=${isSearching}
      @click=${toggleSearch}>${icons.search}</button>
    <button id="btncaseViewCalendar" type="button" aria-label=${label('lbl_date_range')}
      @click=${openDateRange}>${icons.days}</button>
    <button id="btnRefreshCaseView" type="button" aria-label="Refresh" @click=${refresh}>${icons.refresh}</button>
  </footer>
`;

/** Reads the list anew: all cases on the device, or those of these days. */
async function getCaseHeaders(filter = '', days?: CaseWindow): Promise<void> {
  const choice = await caseViewSort.get();
  let cases: readonly ListedCase[] = [];
  let known: KnownDays | undefined;
  try {
    [cases, known] = await failingWith([1029, 'msgErrorNoResultsFound'], () =>
      Promise.all([caseView.getList(choice, filter, days), knownDays.read(choice, days)]),
    );
  } catch (error) {
    void showError(error);
  }
  // A slow phone has just unpacked thousands of rows. The finger has its turn before they are drawn.
  await new Promise((resolve) => setTimeout(resolve));
  const { sortBy, viewBy } = choice;
  caseListPage.change({
    cases,
    known,
    sortBy,
    days,
    // That view has no search.
    search: viewBy === 'scheduled' ? '' : filter,
    viewBy,
  });
}

const toTop = () => document.getElementById(wrapper)?.scrollTo({ top: 0 });

/** A range or another order begins at its first row, all cases by day at today. */
async function toStart(): Promise<void> {
  const { days } = caseListPage.record;
  if (!days && isByDay(caseListPage.record)) await showDay(packDate(new Date(), 'day'));
  else toTop();
}

async function toPlace(place: CasePlace | undefined): Promise<void> {
  const { cases = [] } = caseListPage.record;
  if (place) await showCase(cases, isByDay(caseListPage.record), place);
}

/** Whose cases are listed, of which days, and in what order. */
const nameList = ({ sortBy, viewBy, days }: CaseList) => [sortBy, viewBy, days?.start, days?.end].join('|');

/** Lists other days than those on the page. */
async function showDays(days: CaseWindow | undefined): Promise<void> {
  await getCaseHeaders('', days);
  toTop();
}

const showToday = () => showDays(today());

async function arrive(): Promise<void> {
  // They may be another user's. The user comes to see today's cases, or the next ones; earlier ones lie above.
  if (pageFramework.currentPage === 'home') {
    caseListPage.change({ cases: undefined, dayToShow: packDate(new Date(), 'day') });
  }
  const { dayToShow, search, days } = caseListPage.record;
  if (dayToShow) {
    await getCaseHeaders();
    await showDay(dayToShow);
    caseListPage.change({ dayToShow: undefined });
    return;
  }
  await getCaseHeaders(search, days);
  if (left?.list === nameList(caseListPage.record)) await toPlace(left.place);
  else await toStart();
}

function leave(): void {
  left = { list: nameList(caseListPage.record), place: findPlace() };
  closeSearch();
}

function toggleSearch(): void {
  caseListPage.change({ isSearching: !caseListPage.record.isSearching, searchText: '' });
  document.getElementById('txt_search')?.focus();
}

function closeSearch(): void {
  caseListPage.change({ isSearching: false, searchText: '' });
}

async function submitSearch(event: Event): Promise<void> {
  event.preventDefault();
  const { searchText, search, days } = caseListPage.record;
  if (search === '') beforeSearch = findPlace();
  await underOverlay(() => getCaseHeaders(searchText, allOrDays(days)));
  closeSearch();
  toTop();
}

async function giveUpSearch(days: CaseWindow | undefined): Promise<void> {
  await getCaseHeaders('', days);
  await toPlace(beforeSearch);
}

function openDateRange(): void {
  if (isOnline()) pageFramework.goToLeft('#caseViewCalendar');
  else void errorAlert(1024, message('msgErrorNotAvailableOffline'));
}

/** Shows what the device has now, for the days that the page shows by then. No row leads to a case that has gone. */
export async function showRefreshed(): Promise<void> {
  if (pageFramework.currentPage !== caseListPage.id) return;
  const { search, days } = caseListPage.record;
  const place = findPlace();
  await getCaseHeaders(search, allOrDays(days));
  await toPlace(place);
}

async function refresh(): Promise<void> {
  if (!isOnline()) {
    void errorAlert(1023, message('msgErrorNotAvailableOffline'));
    return;
  }
  await underOverlay(async () => {
    await withNews(
      () => '',
      async (news) => {
        const days = caseListPage.record.days ?? caseWindow();
        const { listError } = await refreshCases('refresh', days);
        if (listError) void news.notify(listError);
      },
    );
    await showRefreshed();
  });
}

setPullActions(wrapper, {
  pullDownAction: () => showDays(allOrDays(earlierDays(caseListPage.record.days))),
  pullUpAction: () => showDays(allOrDays(laterDays(caseListPage.record.days))),
});

export const caseListPage: Page<CaseList> = page({
  id: 'caseView',
  record: {
    cases: undefined,
    known: undefined,
    sortBy: 'C_procDateTime',
    days: undefined,
    search: '',
    viewBy: '',
    isSearching: false,
    searchText: '',
    dayToShow: undefined,
  },
  view,
  arrive,
  leave,
});

onScreen.casesRemoved.listen(showRefreshed);
onScreen.signedOut.listen(() => {
  left = undefined;
  beforeSearch = undefined;
});
