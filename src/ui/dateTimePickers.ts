/** Dialogs in which the user chooses a day, a month or a time with one tap. */
import './dateTimePickers.css';
import dayjs, { type Dayjs } from 'dayjs';
import { html, render, type TemplateResult } from 'lit-html';
import { showTime } from '../core/dates.ts';
import { showDialog } from '../core/dialogs.ts';
import { label } from '../core/labels.ts';
import { icons } from './icons.ts';

const dayForm = 'YYYY-MM-DD';
const monthForm = 'YYYY-MM';

/**
 * `draw` shows the buttons of the dialog. `answer` returns the value of the tapped button, or undefined after Cancel.
 */
function openPicker(id: string, title: string) {
  const dialog = document.createElement('dialog');
  dialog.id = id;
  dialog.setAttribute('aria-label', title);
  const draw = (choices: TemplateResult) =>
    render(
      html`<form class="picker" method="dialog">
        ${choices}
        <menu><button value="">${label('lbl_cancel')}</button></menu>
      </form>`,
      dialog,
    );
  const answer = async () => (await showDialog(dialog)) || undefined;
  return { draw, answer };
}

/** The first and the last value that the user can choose. */
export interface Limits {
  readonly first: string;
  readonly last: string;
}

/** Shows a calendar. Days are "YYYY-MM-DD". If `day` is empty, the calendar shows the current month. */
export function pickDay(title: string, day: string, limits?: Limits): Promise<string | undefined> {
  const { draw, answer } = openPicker('dayPicker', title);
  const today = dayjs().format(dayForm);
  const showMonth = (month: Dayjs): void => {
    // The first day of the week depends on the language, for example Sunday in English.
    const weekStart = month.startOf('week');
    const dayButton = (date: Dayjs) => {
      const value = date.format(dayForm);
      const isBarred = limits && (value < limits.first || value > limits.last);
      return html`<button value=${value} class=${value === today ? 'usual' : ''} aria-pressed=${value === day}
        ?disabled=${isBarred}
        ?autofocus=${value === (day || today)}>${date.date()}</button>`;
    };
    const gap = month.diff(weekStart, 'day');
    const monthButton = (other: Dayjs, icon: TemplateResult) =>
      html`<button type="button" aria-label=${other.format('MMMM')} @click=${() => showMonth(other)}>${icon}</button>`;
    draw(html`
      <div class="month">
        ${monthButton(month.subtract(1, 'month'), icons.earlier)}
        <h2 aria-live="polite">${month.format('MMMM YYYY')}</h2>
        ${monthButton(month.add(1, 'month'), icons.later)}
      </div>
      <div class="days">
        ${Array.from({ length: 7 }, (_, index) => html`<abbr>${weekStart.add(index, 'day').format('ddd')}</abbr>`)}
        ${Array.from({ length: gap }, () => html`<span></span>`)}
        ${Array.from({ length: month.daysInMonth() }, (_, index) => dayButton(month.add(index, 'day')))}
      </div>
    `);
  };
  showMonth(dayjs(day || undefined).startOf('month'));
  return answer();
}

/** Shows the months of a year. Months are "YYYY-MM". */
export function pickMonth(title: string, month: string, limits: Limits): Promise<string | undefined> {
  const { draw, answer } = openPicker('monthPicker', title);
  const showYear = (year: Dayjs): void => {
    const yearButton = (other: Dayjs, icon: TemplateResult) =>
      html`<button type="button" aria-label=${other.format('YYYY')} @click=${() => showYear(other)}
        ?disabled=${other.format('YYYY') < limits.first.slice(0, 4) || other.format('YYYY') > limits.last}>${icon}</button>`;
    const monthButton = (date: Dayjs) => {
      const value = date.format(monthForm);
      return html`<button value=${value} aria-label=${date.format('MMMM')} aria-pressed=${value === month}
        class=${value === dayjs().format(monthForm) ? 'usual' : ''}
        ?disabled=${value < limits.first || value > limits.last}
        ?autofocus=${value === month}>${date.format('MMM')}</button>`;
    };
    draw(html`
      <div class="month">
        ${yearButton(year.subtract(1, 'year'), icons.earlier)}
        <h2 aria-live="polite">${year.format('YYYY')}</h2>
        ${yearButton(year.add(1, 'year'), icons.later)}
      </div>
      <div class="times">${Array.from({ length: 12 }, (_, index) => monthButton(year.add(index, 'month')))}</div>
    `);
  };
  showYear(dayjs(month).startOf('year'));
  return answer();
}

const halfHours = Array.from(
  { length: 48 },
  (_, index) => `${String(Math.floor(index / 2)).padStart(2, '0')}:${index % 2 ? '30' : '00'}`,
);

/**
 * Shows the half hours of a day. Times are "HH:mm". If `time` is empty, 07:00 is highlighted, because most surgeries
 * begin in the morning.
 */
export function pickTime(title: string, time: string): Promise<string | undefined> {
  const { draw, answer } = openPicker('timePicker', title);
  const start = halfHours.includes(time) ? time : '07:00';
  draw(html`
    <h2>${title}</h2>
    <div class="times">
      ${halfHours.map(
        (
          value,
        ) => html`<button value=${value} class=${value === start ? 'usual' : ''} aria-pressed=${value === time}
          ?autofocus=${value === start}>
          ${showTime(value)}
        </button>`,
      )}
    </div>
  `);
  return answer();
}
