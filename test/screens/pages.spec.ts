import { expect, type Page, test } from '@playwright/test';

const markup = `<title>-</title><div id="pages">
  ${['a', 'b', 'c', 'd'].map((id) => `<section id="${id}" class="page" tabindex="-1"><button>${id}</button><input><div class="content"><p style="height: 9000px"></p></div></section>`).join('')}
</div>`;

type Framework = typeof import('../../src/core/pageFramework.ts').pageFramework;

/** What a page of the test finds on its window. */
interface Opened {
  pages: Framework;
  /** Phase, page, direction, and the page that was current at that moment. */
  events: string[];
}

test.beforeEach(async ({ page }) => {
  await page.route('**/empty', (route) => route.fulfill({ contentType: 'text/html', body: markup }));
  await page.goto('/empty');
  await page.evaluate(async () => {
    await import('../../src/ui/look.css');
    const { pageFramework: pages } = await import('../../src/core/pageFramework.ts');
    const { swallowBackKey } = await import('../../src/platform/lifecycle.ts');
    const events: string[] = [];
    for (const id of ['a', 'b', 'c', 'd']) {
      pages.onPageStart(id, (direction) => events.push(`start ${id} ${direction} ${pages.currentPage}`));
      pages.onPageEnd(id, (direction) => events.push(`end ${id} ${direction} ${pages.currentPage}`));
    }
    swallowBackKey();
    pages.showFirst('a');
    events.length = 0;
    Object.assign(window, { pages, events } satisfies Opened);
  });
});

const opened = (page: Page) => page.evaluateHandle(() => window as unknown as Opened);

async function arrived(page: Page, id: string): Promise<void> {
  await expect(page.locator('.current')).toHaveId(id);
  await expect(page.locator('.leaving')).toHaveCount(0);
}

test('a navigation tells both pages before it returns, and again once the slide is over', async ({
  page,
}) => {
  const app = await opened(page);
  const atOnce = await app.evaluate(({ pages, events }) => {
    pages.goToLeft('#b');
    return [...events, pages.currentPage];
  });
  expect(atOnce).toEqual(['start a out a', 'start b in a', 'b']);
  await arrived(page, 'b');
  expect(await app.evaluate(({ events }) => events.slice(2))).toEqual(['end a out b', 'end b in b']);
  await expect(page.locator('#b')).toBeFocused();
  await expect(page.locator('#a')).toBeHidden();
});

test('a start handler can lead back to where the user came from, or on', async ({ page }) => {
  const app = await opened(page);
  await app.evaluate(({ pages }) => {
    pages.onPageStart('c', (direction) => direction === 'in' && pages.goBack());
    pages.onPageStart('d', (direction) => direction === 'in' && pages.goToLeft('#a'));
    pages.goToLeft('#b');
    pages.goToLeft('#c');
  });
  await arrived(page, 'b');
  await app.evaluate(({ pages }) => pages.goToLeft('#d'));
  await arrived(page, 'a');
});

test('back walks the way that the user came, without the round trips', async ({ page }) => {
  const app = await opened(page);
  await app.evaluate(({ pages }) => {
    for (const address of ['#b', '#c', '#d', '#b']) pages.goToLeft(address);
    pages.goBack();
  });
  await arrived(page, 'a');
  await app.evaluate(({ pages }) => pages.goBack());
  await arrived(page, 'a');
});

test('a page begins at its top, and is as the user left it for one who returns', async ({ page }) => {
  const app = await opened(page);
  const content = page.locator('#b .content');
  const top = () => content.evaluate((element) => element.scrollTop);
  await app.evaluate(({ pages }) => pages.goToLeft('#b'));
  await arrived(page, 'b');
  await content.evaluate((element) => element.scrollTo(0, 500));
  const button = page.locator('#b button');
  await button.focus();
  await app.evaluate(({ pages }) => pages.goToLeft('#c'));
  await arrived(page, 'c');
  await app.evaluate(({ pages }) => pages.goToRight('#b'));
  await arrived(page, 'b');
  expect(await top()).toBe(500);
  await expect(button).toBeFocused();
  await app.evaluate(({ pages }) => pages.goBack());
  await arrived(page, 'a');
  await app.evaluate(({ pages }) => pages.goToLeft('#b'));
  expect(await top()).toBe(0);
});

test('an end handler that leads on is not overtaken by a navigation to the same page', async ({ page }) => {
  const app = await opened(page);
  await app.evaluate(({ pages }) => {
    pages.onPageEnd('b', (direction) => direction === 'in' && pages.goToLeft('#c'));
    pages.goToLeft('#b');
    pages.goToLeft('#c');
  });
  await arrived(page, 'c');
  expect(await app.evaluate(({ events }) => events.filter((event) => event.startsWith('start c')))).toEqual([
    'start c in b',
  ]);
});

test('a field that the user has entered during the slide keeps the focus', async ({ page }) => {
  const app = await opened(page);
  await app.evaluate(({ pages }) => {
    pages.goToLeft('#b');
    document.querySelector<HTMLElement>('#b input')?.focus();
  });
  await arrived(page, 'b');
  await expect(page.locator('#b input')).toBeFocused();
});

test('the back button of the browser leaves the page as it is, however often it is pressed', async ({
  page,
}) => {
  const app = await opened(page);
  await page.locator('#a button').click();
  await app.evaluate(({ pages }) => pages.goToLeft('#b'));
  await arrived(page, 'b');
  for (let press = 0; press < 3; press++) {
    await page.evaluate(() => history.back());
    await page.locator('#b button').click();
  }
  await arrived(page, 'b');
});

test('a long message is read from its beginning, with the answers in sight', async ({ page }) => {
  await page.evaluate(async () => {
    const { ask } = await import('../../src/core/dialogs.ts');
    void ask({ text: 'One more line.\n'.repeat(200), buttons: ['OK'] });
  });
  const dialog = page.getByRole('alertdialog');
  await expect(dialog.getByRole('button')).toBeFocused();
  await expect(dialog.getByRole('button')).toBeInViewport({ ratio: 1 });
  await expect(dialog.getByRole('heading')).toBeInViewport({ ratio: 1 });
});
