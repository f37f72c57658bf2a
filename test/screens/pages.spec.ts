import { expect, type Page, test } from '@playwright/test';

const markup = `<title>-</title><div id="pages">
  ${['a', 'b', 'c', 'd'].map((id) => `<section id="${id}" class="page" tabindex="-1"><button>${id}</button><input><div class="content"><p style="height: 9000px"></p></div></section>`).join('')}
</div>`;

type Framework = typeof import('../../src/core/pageFramework.ts').pageFramework;

/** The properties that `beforeEach` adds to the window of the browser. */
interface Opened {
  pages: Framework;
  /** A text for each event: phase, page, direction, and the page that was current at that time. */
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

test('raises the start events of both pages before the new page slides in, and the end events afterwards', async ({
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

test('lets a handler of the start event go back, or open another page', async ({ page }) => {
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

test('skips the pages between two visits of the same page when the user goes back', async ({ page }) => {
  const app = await opened(page);
  await app.evaluate(({ pages }) => {
    for (const address of ['#b', '#c', '#d', '#b']) pages.goToLeft(address);
    pages.goBack();
  });
  await arrived(page, 'a');
  await app.evaluate(({ pages }) => pages.goBack());
  await arrived(page, 'a');
});

test('opens a page at its top, but restores its scroll position and focus if the user returns to it', async ({
  page,
}) => {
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

test('opens a page only once if a handler of the end event and the caller both open it', async ({ page }) => {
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

test('keeps the focus in a field that the user has entered while the new page was still sliding in', async ({
  page,
}) => {
  const app = await opened(page);
  await app.evaluate(({ pages }) => {
    pages.goToLeft('#b');
    document.querySelector<HTMLElement>('#b input')?.focus();
  });
  await arrived(page, 'b');
  await expect(page.locator('#b input')).toBeFocused();
});

test('stays on the page if the user presses the back button of the browser, however often', async ({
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

test('shows the beginning of a long message, and always its buttons', async ({ page }) => {
  await page.evaluate(async () => {
    const { ask } = await import('../../src/core/dialogs.ts');
    void ask({ text: 'One more line.\n'.repeat(200), buttons: ['OK'] });
  });
  const dialog = page.getByRole('alertdialog');
  await expect(dialog.getByRole('button')).toBeFocused();
  await expect(dialog.getByRole('button')).toBeInViewport({ ratio: 1 });
  await expect(dialog.getByRole('heading')).toBeInViewport({ ratio: 1 });
});
