/**
 * The case list. It shows all cases on the device, or the cases of some days. The strips above and below the list load
 * earlier or later days.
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
  /** Undefined until the cases have been read. */
  cases: readonly ListedCase[] | undefined;
  /** The days for which all cases were downloaded. */
  known: KnownDays | undefined;
  sortBy: SortKey;
  /** The days that the list shows. Undefined if the list shows all cases on the device. */
  days: CaseWindow | undefined;
  search: string;
  /** Whose cases are listed. `CaseViewChoice` describes the values. */
  viewBy: string;
  isSearching: boolean;
  /** The text in the search field. The list is filtered when the user submits it. */
  searchText: string;
  /**
   * The day to which the page scrolls when it opens, for example "2024||01||31". If undefined, the user's last position
   * is restored.
   */
  dayToShow: string | undefined;
}

/** The list that was shown when the user left the page, and the row at the top of this list. */
let left: { readonly list: string; readonly place: CasePlace | undefined } | undefined;

/** The top row before a search, which is restored if the user cancels the search. */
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

/** Draws the search text, so that the user knows that some cases are hidden. */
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

/** Without `days`, shows all cases on the device. */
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
  // Reading thousands of rows blocks a slow phone. Wait for a moment, so that taps are handled before the rows are
  // drawn.
  await new Promise((resolve) => setTimeout(resolve));
  const { sortBy, viewBy } = choice;
  caseListPage.change({
    cases,
    known,
    sortBy,
    days,
    // The list of cases that the user covers for others cannot be filtered.
    search: viewBy === 'scheduled' ? '' : filter,
    viewBy,
  });
}

const toTop = () => document.getElementById(wrapper)?.scrollTo({ top: 0 });

async function toStart(): Promise<void> {
  const { days } = caseListPage.record;
  if (!days && isByDay(caseListPage.record)) await showDay(packDate(new Date(), 'day'));
  else toTop();
}

async function toPlace(place: CasePlace | undefined): Promise<void> {
  const { cases = [] } = caseListPage.record;
  if (place) await showCase(cases, isByDay(caseListPage.record), place);
}

/** Returns a text that identifies the list by its order, representative and days. */
const nameList = ({ sortBy, viewBy, days }: CaseList) => [sortBy, viewBy, days?.start, days?.end].join('|');

async function showDays(days: CaseWindow | undefined): Promise<void> {
  await getCaseHeaders('', days);
  toTop();
}

const showToday = () => showDays(today());

async function arrive(): Promise<void> {
  // If the user comes from the home page, show today's cases. Empty the list first, because it may belong to another
  // user.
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

/** Reads the list again after cases were downloaded or deleted, and keeps the scroll position. */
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

onScreen.caseListOutdated.listen(showRefreshed);
onScreen.signedOut.listen(() => {
  left = undefined;
  beforeSearch = undefined;
});
