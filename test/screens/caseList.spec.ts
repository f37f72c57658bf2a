import type { Page } from '@playwright/test';
import dayjs from 'dayjs';
import { answer, chooseDay, dialog, expect, expectPage, signInWithData, test } from './fixtures.ts';

const rows = (page: Page) => page.locator('.page.current .case');

async function enterDay(page: Page, id: string, daysAhead: number): Promise<void> {
  await page.locator(`#${id}`).click();
  await chooseDay(page, dayjs().add(daysAhead, 'day'));
}

async function openCaseList(page: Page): Promise<void> {
  await signInWithData(page);
  await page.locator('#btnCaseView').click();
  await expectPage(page, 'caseView');
}

async function search(page: Page, text: string): Promise<void> {
  await page.locator('#btnSearch').click();
  await page.locator('#txt_search').fill(text);
  await page.locator('#btnSearchFilter').click();
  await expect(page.locator('#txt_search')).toHaveCount(0);
}

test("shows today's cases, and only the matching cases during a search", async ({ page }) => {
  await openCaseList(page);
  // Before noon, the list also contains the cases of yesterday.
  const count = dayjs().hour() < 12 ? 7 : 5;
  await expect(rows(page)).toHaveCount(count);
  await expect(page.locator('[data-case="2105"]')).toContainText('Returned');
  await search(page, '2103');
  await expect(rows(page)).toHaveCount(1);
  await search(page, 'nobody');
  await expect(page.locator('#caseView .empty')).toHaveText('Nothing found to display');
  await page.locator('#caseView .searchInput').getByRole('button').click();
  await expect(rows(page)).toHaveCount(count);
});

test('returns to the same place in the case list after a search, and to the top after sorting', async ({
  page,
}) => {
  await page.setViewportSize({ width: 390, height: 480 });
  await openCaseList(page);
  // Scroll at once, while the list may still be scrolling to today's cases.
  const last = rows(page).last();
  await expect(last).toBeAttached();
  await page.mouse.move(200, 240);
  await page.mouse.wheel(0, 5000);
  await expect(last).toBeInViewport({ ratio: 0.9 });
  await search(page, '2103');
  await rows(page).click();
  await expectPage(page, 'caseDetailList');
  await page.locator('#btnCaseDetailListBack').click();
  await expectPage(page, 'caseView');
  await expect(rows(page)).toHaveCount(1);
  await page.locator('#caseView .searchInput').getByRole('button').click();
  await expect(last).toBeInViewport({ ratio: 0.9 });

  await page.locator('#btnCaseViewSort').click();
  await page.locator('#H_name').check();
  await page.locator('#backBtnSortCaseBy').click();
  await expect(rows(page).first()).toBeInViewport({ ratio: 0.9 });
});

test('shows other days if the user pulls the list, presses a key or enters a date range', async ({
  page,
  company,
}) => {
  await openCaseList(page);
  const lastDay = page.locator('.dateEnd');
  await expect(lastDay).toHaveText('All local cases');
  await page.locator('#pullUpCase').press('Enter');
  await expect(lastDay).not.toHaveText('All local cases');
  await expect(page.locator('#caseView .empty')).toContainText('To load it, tap Refresh');
  await page.locator('#btnRefreshCaseView').click();
  await expect(rows(page)).toHaveCount(2);
  await expect(page.locator('#caseView .empty')).toHaveCount(0);
  const shown = await lastDay.textContent();
  const strip = await page.locator('#pullUpCase').boundingBox();
  if (!strip) throw new Error('There is no strip.');
  await page.mouse.move(strip.x + 50, strip.y + 20);
  await page.mouse.down();
  await page.mouse.move(strip.x + 50, strip.y - 60, { steps: 5 });
  await page.mouse.up();
  await expect(lastDay).not.toHaveText(shown ?? '');
  await page.locator('#jumpToToday').click();
  await expect(rows(page)).toHaveCount(5);

  await page.locator('#btncaseViewCalendar').click();
  await enterDay(page, 'dateEndCustom', 9);
  await page.locator('#saveDateRange').click();
  await expect(dialog(page)).toContainText('1087');
  await answer(page, 'OK');
  await enterDay(page, 'dateEndCustom', 8);
  await company.reply({ service: 'getCaseTimestamps', status: 500 });
  await page.locator('#saveDateRange').click();
  await expect(dialog(page)).toContainText('1074');
  await answer(page, 'OK');
  await expectPage(page, 'caseView');
  await expect(rows(page)).toHaveCount(5);

  await page.locator('#btncaseViewCalendar').click();
  await enterDay(page, 'dateStarCustom', 1);
  await enterDay(page, 'dateEndCustom', 5);
  await page.locator('#saveDateRange').click();
  await expectPage(page, 'caseView');
  await expect(rows(page)).toHaveCount(3);
});

test('shows the cases of another representative if the user selects their name, also after a refresh', async ({
  page,
  company,
}) => {
  await openCaseList(page);
  await page.locator('#pullUpCase').press('Enter');
  await expect(page.locator('#caseView .empty')).toContainText('To load it, tap Refresh');
  await page.locator('#btnCaseViewSort').click();
  await page.locator('#viewBy_1008').check();
  await page.locator('#H_name').check();
  await page.locator('#backBtnSortCaseBy').click();
  await expectPage(page, 'caseView');
  // First, the list shows the days to which the user has moved. "Today" returns to the days of the preferences.
  await expect(rows(page)).toHaveCount(1);
  await page.locator('#jumpToToday').click();
  await expect(rows(page)).toHaveCount(2);
  await expect(page.locator('#caseView .lblCaseViewSalesRep')).toContainText('Featherstonehaugh');
  const asked = async () => (await company.requests('getCaseTimestamps')).length;
  const before = await asked();
  await page.locator('#btnRefreshCaseView').click();
  // One request is for the user's own cases, the other for the cases of the selected representative.
  await expect.poll(asked).toBe(before + 2);
  await expect(page.locator('#mainBackground')).toHaveCount(0);
  await expect(rows(page)).toHaveCount(2);
});

test('loads two weeks when the user opens the calendar, and then each week that the user moves to', async ({
  page,
  company,
}) => {
  await signInWithData(page);
  const before = (await company.requests('getCaseHeadersSchedule')).length;
  await page.locator('#btnCalendarView').click();
  await expectPage(page, 'caseCalendar');
  await expect(page.locator('#caseCalendar .busy')).not.toHaveCount(0);
  const free = page.locator('.weekDays button:not(.busy)').first();
  await free.click();
  await expect(free).toHaveAttribute('aria-pressed', 'true');
  const day = page.locator('#caseCalendarMonth section', { hasText: 'Nothing found to display' });
  await expect(day).toBeInViewport();
  await expect(day).toContainText((await free.locator('b').textContent()) ?? '');
  await page.locator('#btnLaterWeek').click();
  await expect(page.locator('#caseCalendar [aria-current]')).toHaveCount(0);
  await expect.poll(async () => (await company.requests('getCaseHeadersSchedule')).length).toBe(before + 2);
  const days = (await company.requests('getCaseHeadersSchedule')).slice(before).map(({ parameters }) => {
    const [start = 0, end = 0] = [parameters.startDate, parameters.endDate].map((day) =>
      Date.parse(String(day).slice(0, 12).replaceAll('||', '-')),
    );
    return (end - start) / 86_400_000 + 1;
  });
  expect(days).toEqual([14, 7]);
  await expect(page.locator('#mainBackground')).toHaveCount(0);

  await company.reply({ service: 'getCaseHeadersSchedule', status: 500 });
  await page.locator('#btnLaterWeek').click();
  await answer(page, 'OK');
  await expect(page.locator('#caseCalendarMonth')).toContainText('To load it, tap Refresh');
  await page.locator('#btnCaseCalendarBack').click();
  await page.evaluate(() => {
    Object.defineProperty(navigator, 'onLine', { configurable: true, get: () => false });
  });
  await page.locator('#btnCalendarView').click();
  await expect(dialog(page)).toContainText('2086');
});
