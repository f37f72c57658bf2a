/** Draws the rows of the case list and the calendar, grouped by day. */
import './caseRows.css';
import { html, nothing, type TemplateResult } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { type KnownDays, missingDays } from '../../bl/case/knownDays.ts';
import { hasPO } from '../../bl/case/purchaseOrders.ts';
import { app } from '../../bl/settings/app.ts';
import { i18nDateFormatDisplayOnly, i18nTimeFormat, packDate, unpackDate } from '../../core/dates.ts';
import { USAGE_STATUS } from '../../core/enums.ts';
import { label } from '../../core/labels.ts';
import { inParts } from '../../core/lists.ts';
import { character_limiter_ellipsis } from '../../core/text.ts';
import type { CaseWindow } from '../../synchronization/case/caseWindow.ts';
import { inSight } from '../inSight.ts';
import { classLabel, emptyRow } from '../rows.ts';
import { caseStatus } from './caseStatus.ts';
import { openCaseDetail } from './openCaseDetail.ts';

/** The case in a row. In the calendar, some optional values are missing, for example the mark "*" (`noSave`). */
export interface RowCase {
  readonly id: number;
  /** The time of the surgery, for example "2024||01||31||08||30". */
  readonly procDateTime: string | null;
  readonly caseStatusID: number | null;
  readonly hospitalName: string | null;
  readonly physicianName: string | null;
  readonly procedure: string | null;
  readonly branchName: string | null;
  readonly patient?: string | null;
  readonly manufacturerCaseNamedValue?: string | null;
  readonly noSave?: string | null;
  /** One of the values of `USAGE_STATUS`. */
  readonly usageStatus?: number | null;
  readonly po?: string | null;
}

interface Shown {
  readonly from: 'list' | 'calendar';
  /** True if the cases are grouped by day. If not, each row shows its date. */
  readonly isByDay: boolean;
  /** The days for which all cases were downloaded. For other days, the page says that cases may be missing. */
  readonly known?: KnownDays | undefined;
  /** The chosen day, for example "2024||01||31". The list shows this day even if it has no cases. */
  readonly chosenDay?: string | undefined;
}

export function dayText(procDateTime: string | null): string {
  return unpackDate(procDateTime)?.format(`ddd, ${i18nDateFormatDisplayOnly()}`) ?? '';
}

const nameOrUnknown = (name: string | null) => character_limiter_ellipsis(name || 'Unknown', 20);

function patientPart({ patient }: RowCase): string {
  if (!patient || !app.userSettings.caseIdentifierEnabled) return '';
  return character_limiter_ellipsis(`- ${patient}`, 20);
}

function usageMark({ usageStatus }: RowCase): TemplateResult | typeof nothing {
  if (!usageStatus || usageStatus > USAGE_STATUS.PRICES_LOCKED) return nothing;
  const isReordered = usageStatus === USAGE_STATUS.REORDERED;
  return html`<span class="mark done">${isReordered ? '↻' : '✓'} ${classLabel('lbl_usage')}</span>`;
}

function caseRow(one: RowCase, { from, isByDay }: Shown): TemplateResult {
  const { id, procDateTime, manufacturerCaseNamedValue, noSave } = one;
  return html`<li>
    <button class=${noSave ? 'case unsent' : 'case'} type="button" data-case=${id}
      @click=${() => openCaseDetail({ caseId: id, from })}>
      <span class="spread first">
        <span class="time">${unpackDate(procDateTime)?.format(i18nTimeFormat())}</span>
        <span class="number">
          <span class="spoken">${label('lbl_case_number')}</span>
          ${id}${manufacturerCaseNamedValue ? ` / ${manufacturerCaseNamedValue}` : nothing}${noSave}
          <span class="patient">${patientPart(one)}</span>
        </span>
      </span>
      ${isByDay ? nothing : html`<span class="spread date">${dayText(procDateTime)}</span>`}
      <span class="spread">
        <span class="hospital">${nameOrUnknown(one.hospitalName)}</span>
        ${caseStatus(one.caseStatusID)}
      </span>
      <span class="spread quiet">${nameOrUnknown(one.physicianName)} \u00B7 ${character_limiter_ellipsis(one.procedure, 18)}</span>
      <span class="spread">
        <span class="branch">${one.branchName}</span>
        <span class="marks">
          ${noSave ? html`<span class="mark open">${label('lbl_not_sent_yet')}</span>` : nothing}
          ${usageMark(one)}
          ${hasPO(one.po ?? null) ? html`<span class="mark">${classLabel('lbl_po')}</span>` : nothing}
        </span>
      </span>
    </button>
  </li>`;
}

/** Returns the day of the surgery, for example "2024||01||31". */
export const dayOf = ({ procDateTime }: RowCase) => procDateTime?.slice(0, 12);

function byDay(cases: readonly RowCase[]): RowCase[][] {
  const days: RowCase[][] = [];
  for (const one of cases) {
    const day = days.at(-1);
    if (day?.[0] && dayOf(day[0]) === dayOf(one)) day.push(one);
    else days.push([one]);
  }
  return days;
}

/** The number of rows that are drawn at a time. More rows would delay the user's next tap. */
export const partSize = 5;

const rowsOf = (cases: readonly RowCase[], shown: Shown) =>
  inParts(cases, partSize).map((part) => {
    // Without `keyed`, lit could reuse the element of one case for another case, which would then have the focus.
    const draw = () => part.map((one) => keyed(one.id, caseRow(one, shown)));
    return html`<ul class="list cases" ${inSight(part.length, draw)}></ul>`;
  });

function dayRows(day: readonly RowCase[], shown: Shown): TemplateResult {
  const [{ procDateTime }] = day as [RowCase];
  const date = unpackDate(procDateTime);
  const isPart = date && shown.known?.isLoaded(date) === false;
  return html`<h2 class="day">${dayText(procDateTime)}<span>${label('lbl_cases')}: ${day.length}${isPart ? ` (${label('lbl_not_all_loaded')})` : nothing}</span></h2>
    ${rowsOf(day, shown)}`;
}

/** Returns one section for each day, or for every 50 cases if they are not sorted by day. */
export const inSections = (cases: readonly RowCase[], isDays: boolean): readonly (readonly RowCase[])[] =>
  isDays ? byDay(cases) : inParts(cases, 50);

const daySection = (day: readonly RowCase[], shown: Shown) =>
  html`<section data-day=${dayOf(day[0] as RowCase)} ${inSight(day.length, () => dayRows(day, shown))}></section>`;

const notice = (key: string) => html`<ul class="list">${emptyRow([], key)}</ul>`;

const emptyDay = (day: string) => html`<section data-day=${day}>
  <h2 class="day">${dayText(day)}<span>${label('lbl_cases')}: 0</span></h2>
  ${notice('lbl_nothing_found_to_display')}
</section>`;

/**
 * Draws a note for days that are not loaded. The note mentions the refresh button only if this button loads these days.
 */
function missingRows(among: CaseWindow, known: KnownDays): TemplateResult[] {
  const missing = missingDays(known, among);
  if (!missing) return [];
  const { start, end } = missing;
  // Prevent line breaks within a date.
  const names = [start, end].map((day) =>
    dayText(packDate(day)).replaceAll('-', '\u2011').replace(' ', '\u00A0'),
  );
  const isInQuestion = !end.isBefore(known.days.start) && !start.isAfter(known.days.end);
  return [
    html`<div data-day=${packDate(end, 'day')}>
      <h2 class="day">${[...new Set(names)].join(' – ')}</h2>
      ${notice(isInQuestion ? 'lbl_not_loaded' : 'lbl_day_not_loaded')}
    </div>`,
  ];
}

/** Adds notes for days that are not loaded, because these days would otherwise look free. */
function dayList(cases: readonly RowCase[], shown: Shown): TemplateResult[] {
  const { known } = shown;
  const days = inSections(cases, true);
  if (!known) return days.map((day) => daySection(day, shown));
  let next = known.days.start;
  const rows = days.flatMap((day) => {
    const date = unpackDate(day[0]?.procDateTime)?.startOf('day') ?? next;
    const before = missingRows({ start: next, end: date.subtract(1, 'day') }, known);
    next = date.add(1, 'day');
    return [...before, daySection(day, shown)];
  });
  return [...rows, ...missingRows({ start: next, end: known.days.end }, known)];
}

export function caseRows(cases: readonly RowCase[], shown: Shown): TemplateResult[] {
  const { known, isByDay, chosenDay } = shown;
  if (chosenDay && !cases.some((one) => dayOf(one) === chosenDay)) {
    const isEarlier = (one: RowCase) => (dayOf(one) ?? '') < chosenDay;
    const [earlier, later] = [cases.filter(isEarlier), cases.filter((one) => !isEarlier(one))];
    return [...dayList(earlier, shown), emptyDay(chosenDay), ...dayList(later, shown)];
  }
  const rows = isByDay
    ? dayList(cases, shown)
    : [
        ...inSections(cases, false).map(
          (part) => html`<section ${inSight(part.length, () => rowsOf(part, shown))}></section>`,
        ),
        ...(known ? missingRows(known.days, known) : []),
      ];
  return rows.length > 0 ? rows : [notice('lbl_nothing_found_to_display')];
}
