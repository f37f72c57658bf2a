/** Draws the days of a week, with buttons for the previous and the next week. */
import './weekStrip.css';
import type { Dayjs } from 'dayjs';
import { html, nothing, type TemplateResult } from 'lit-html';
import { weeksFrom } from '../../bl/case/caseCalendar.ts';
import { today } from '../../bl/case/caseDays.ts';
import { i18nDateFormatDisplayOnly, packDate } from '../../core/dates.ts';
import type { CaseWindow } from '../../synchronization/case/caseWindow.ts';
import { icons } from '../icons.ts';

interface WeekStrip {
  readonly week: CaseWindow;
  /** The days that have cases, for example "2024||01||31". */
  readonly busyDays: ReadonlySet<string | undefined>;
  readonly chosenDay: string | undefined;
  readonly onWeek: (week: CaseWindow) => unknown;
  readonly onDay: (day: Dayjs) => unknown;
}

/** Special hyphens prevent line breaks within a day. */
function daysOf({ start, end }: CaseWindow): string {
  const text = [start, end].map((day) => day.format(i18nDateFormatDisplayOnly())).join(' – ');
  return text.replaceAll('-', '\u2011');
}

export function weekStrip({ week, busyDays, chosenDay, onWeek, onDay }: WeekStrip): TemplateResult {
  const wayTo = (id: string, days: number) => {
    const other = weeksFrom(week.start.add(days, 'day'));
    return html`<button id=${id} class="icon" type="button" aria-label=${daysOf(other)}
      @click=${() => onWeek(other)}>${icons[days < 0 ? 'earlier' : 'later']}</button>`;
  };
  const days = Array.from({ length: 7 }, (_, index) => week.start.add(index, 'day'));
  return html`<div class="weekStrip">
    <div>${wayTo('btnEarlierWeek', -7)}<h2>${daysOf(week)}</h2>${wayTo('btnLaterWeek', 7)}</div>
    <div class="weekDays">
      ${days.map(
        (day) => html`<button class=${busyDays.has(packDate(day, 'day')) ? 'busy' : ''} type="button"
          aria-current=${day.isSame(today().start) ? 'date' : nothing}
          aria-pressed=${packDate(day, 'day') === chosenDay} @click=${() => onDay(day)}>
          ${day.format('ddd')}<b>${day.date()}</b>
        </button>`,
      )}
    </div>
  </div>`;
}
