/** Tests the app on a computer, where the user works with the keyboard. */
import dayjs from 'dayjs';
import { answer, chooseDay, dialog, expect, expectPage, signInWithData, test } from './fixtures.ts';

test.beforeEach(async ({ page }) => {
  await signInWithData(page);
  await page.locator('#btnCaseView').press('Enter');
  await expectPage(page, 'caseView');
});

test('moves only the focus with an arrow key in the lists of a case, and chooses with Enter or space', async ({
  page,
}) => {
  await page.locator('[data-case="2104"]').press('Enter');
  await expectPage(page, 'caseDetailList');
  const choices = page.locator('.page.current').getByRole('radio');
  const moveFocus = async (list: string) => {
    await page.locator(`#caseDetailList${list}`).press('Enter');
    await expect(page.locator('.page.current')).not.toHaveId('caseDetailList');
    await choices.first().focus();
    await page.keyboard.press('ArrowDown');
    await expect(choices.nth(1)).toBeFocused();
    await page.keyboard.press('ArrowUp');
    await expect(choices.first()).toBeFocused();
  };
  const header = page.locator('#caseDetailList .caseBar');
  for (const list of ['Status', 'Hospital', 'Physician', 'Procedure']) {
    await moveFocus(list);
    await page.locator('.page.current .back').press('Enter');
    await expectPage(page, 'caseDetailList');
  }
  await expect(header).not.toContainText('*');

  for (const [list, key] of [
    ['Physician', 'Space'],
    ['Procedure', 'Enter'],
  ] as const) {
    const value = page.locator(`#caseDetailList${list} .value`);
    const before = (await value.textContent()) ?? '';
    await moveFocus(list);
    await choices.and(page.locator(':not(:checked)')).first().press(key);
    await expectPage(page, 'caseDetailList');
    await expect(value).not.toHaveText(before);
  }
});

test('keeps the focus on a case that has moved to another day in the case list', async ({ page }) => {
  const row = page.locator('#caseView [data-case="2104"]');
  await row.press('Enter');
  await expectPage(page, 'caseDetailList');
  await page.locator('#caseDetailListSurgeryDate').press('Enter');
  await chooseDay(page, dayjs().add(6, 'day'));
  await page.locator('#btnCaseDetailListSaveCaseView').press('Enter');
  await expect(dialog(page)).toContainText('Do you want to exit the case?');
  await answer(page, 'Yes');
  await expectPage(page, 'caseView');
  await expect(row).toBeFocused();
  await expect(row).toBeInViewport({ ratio: 0.9 });
});
