/** Two rows for choosing the first and the last day of a range. */
import { html, type TemplateResult } from 'lit-html';
import { showDate } from '../core/dates.ts';
import { label } from '../core/labels.ts';
import { type Limits, pickDay } from './dateTimePickers.ts';
import { idLabel, tapRow } from './rows.ts';

/** Each day is "YYYY-MM-DD" or empty. */
export interface DayRange {
  starts: string;
  ends: string;
}

interface DayRangeRows {
  readonly range: Readonly<DayRange>;
  readonly startId: string;
  readonly endId: string;
  readonly limits?: Limits;
  readonly show?: (day: string) => string;
  readonly onChange: (range: DayRange) => void;
}

export function dayRangeRows(rows: DayRangeRows): TemplateResult {
  const { range, startId, endId, limits, show = showDate, onChange } = rows;
  const dayRow = (id: string, nameKey: string, day: string, change: (chosen: string) => DayRange) =>
    tapRow({
      id,
      name: idLabel(nameKey),
      value: show(day),
      kind: 'next',
      async onTap() {
        const chosen = await pickDay(label(nameKey), day, limits);
        if (chosen) onChange(change(chosen));
      },
    });
  const { starts, ends } = range;
  // If the last day would be before the first day, both days become the chosen day.
  const startAt = (day: string) => (day > ends ? { starts: day, ends: day } : { starts: day, ends });
  const endAt = (day: string) => (day < starts ? { starts: day, ends: day } : { starts, ends: day });
  return html`
    ${dayRow(startId, 'lbl_starts', starts, startAt)} ${dayRow(endId, 'lbl_ends', ends, endAt)}
  `;
}
