// @vitest-environment happy-dom
import type { Dayjs } from 'dayjs';
import { expect, test, vi } from 'vitest';
import { app } from '../../src/bl/settings/app.ts';
import { packDate } from '../../src/core/dates.ts';
import type { ListedCase } from '../../src/database/case/caseList.ts';
import { caseWindow } from '../../src/synchronization/case/caseWindow.ts';
import { caseListPage } from '../../src/ui/case/caseList.ts';
import { drawn } from './drawn.ts';

const listed: ListedCase = {
  id: 2101,
  patient: '58-F-KL',
  physicianID: 4,
  procDateTime: packDate('2030-03-05 07:30'),
  caseStatusID: 4,
  noSave: '',
  usageStatus: 3,
  po: 'A1',
  manufacturerCaseNamedValue: 'M-7741',
  hospitalName: 'Northfield & Harbour General',
  physicianName: null,
  procedure: 'Total knee',
  branchName: 'North',
};

test('shows the important facts of each case in its row, and marks unsent cases', async () => {
  // Report each element as visible, because the page draws only visible rows.
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      constructor(private readonly follow: (entries: unknown[]) => void) {}
      observe = (target: Element) =>
        this.follow([{ target, isIntersecting: true, boundingClientRect: { width: 1, height: 1 } }]);
    },
  );
  app.userSettings.caseIdentifierEnabled = true;
  const cases = [listed, { ...listed, id: 1001, noSave: '*', usageStatus: 0, po: null }];
  const known = { isLoaded: () => false, days: caseWindow('2030-03-05', '2030-03-05') };
  const page = drawn(caseListPage, { cases, known });
  await vi.waitFor(() => expect(page.querySelectorAll('.case')).toHaveLength(2), 10_000);
  const [sent, unsent] = [...page.querySelectorAll('.case')].map((row) => ({
    text: row.textContent?.replace(/\s+/g, ' ').trim(),
    isUnsent: row.classList.contains('unsent'),
  }));
  expect(sent).toEqual({
    text: '07:30 Case # 2101 / M-7741 - 58-F-KL Northfield &… Unknown \u00B7 Total knee North ✓ Usage PO',
    isUnsent: false,
  });
  expect(unsent?.isUnsent).toBe(true);
  expect(unsent?.text).toContain('Case # 1001 / M-7741* - 58-F-KL');
  expect(unsent?.text).toContain('Not sent yet');
  expect(page.querySelector('.day')?.textContent).toContain('Tue, 2030-Mar-05Cases: 2 (not all loaded)');
  expect(drawn(caseListPage, { cases: [] }).textContent).toContain('Nothing found to display');
});

test('shows which days are not loaded, so that they do not look like days without cases', () => {
  const busy = ['03', '05', '06', '09', '12'].map((day) => ({
    ...listed,
    procDateTime: packDate(`2030-03-${day} 07:30`),
  }));
  const known = {
    isLoaded: (day: Dayjs) => [4, 5, 8].includes(day.date()),
    days: caseWindow('2030-03-05', '2030-03-07'),
  };
  const page = drawn(caseListPage, { cases: busy, known });
  const rows = [...page.querySelectorAll<HTMLElement>('[data-day]')].map(({ dataset, textContent }) =>
    `${dataset.day} ${textContent?.replaceAll('\u2011', '-')}`.replace(/\s+/g, ' ').trim(),
  );
  const day = (number: string) => packDate(`2030-03-${number}`, 'day');
  expect(rows).toEqual([
    ...['03', '05', '06'].map(day),
    `${day('07')} Thu, 2030-Mar-07 Not loaded. To load it, tap Refresh (↻) below.`,
    day('09'),
    `${day('11')} Sun, 2030-Mar-10 – Mon, 2030-Mar-11 Not loaded`,
    day('12'),
  ]);
});
