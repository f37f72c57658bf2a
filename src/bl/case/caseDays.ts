/**
 * The days that the case list shows. `undefined` means all cases on the device. All cases are also shown if the user
 * chooses exactly the days of the preferences.
 */
import type { Dayjs } from 'dayjs';
import { type CaseWindow, caseWindow } from '../../synchronization/case/caseWindow.ts';

/** The number of days to show when the user moves the list to earlier or later days. */
const step = 3;

export const today = (): CaseWindow => caseWindow(new Date(), new Date());

export function allOrDays(days: CaseWindow | undefined): CaseWindow | undefined {
  const preferred = caseWindow();
  return days?.start.isSame(preferred.start) && days.end.isSame(preferred.end) ? undefined : days;
}

export function earlierDays(shown: CaseWindow | undefined): CaseWindow {
  const { start } = shown ?? caseWindow();
  return caseWindow(start.subtract(step, 'day'), start.subtract(1, 'day'));
}

export function laterDays(shown: CaseWindow | undefined): CaseWindow {
  const { end } = shown ?? caseWindow();
  return caseWindow(end.add(1, 'day'), end.add(step, 'day'));
}

export const eachDay = (days: CaseWindow): Dayjs[] =>
  Array.from({ length: countDays(days) }, (_, index) => days.start.add(index, 'day'));

/** Includes the first and the last day. */
export const countDays = ({ start, end }: CaseWindow): number => end.startOf('day').diff(start, 'day') + 1;
