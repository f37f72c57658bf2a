/**
 * Tests rules for every page of the app. The app is served as single modules, so that the tests can import the list of
 * pages.
 */
import type { Page } from '@playwright/test';
import axe from 'axe-core';
import { expect, expectPage, signInWithData, test } from './fixtures.ts';
import { longWords } from './longWords.ts';

test.use({ baseURL: process.env.TRELVO_SOURCE_URL ?? '' });
// Each test opens all pages of the app.
test.describe.configure({ timeout: 600_000 });

/** Returns the accessibility faults of the current page. Runs in the browser. */
async function findBarriers(): Promise<string[]> {
  const { axe: checker } = window as unknown as { axe: typeof axe };
  const { violations } = await checker.run('.page.current', { resultTypes: ['violations'] });
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ help, nodes }) => nodes.map((node) => `${help}: ${node.html}`));
}

/** Opens each page and calls `check`. Case 2101 is open, because many pages show a case. */
async function visitAll(page: Page, check: (id: string) => Promise<void>): Promise<void> {
  await signInWithData(page);
  // Leave all requests unanswered, because some pages open another page after an answer.
  await page.route('**/proxy', () => undefined);
  const ids = await page.evaluate(async () => {
    const { screens } = await import('../../src/ui/screens.ts');
    // Skip the database inspector, which only developers see.
    return screens.map(({ id }) => id).filter((id) => !id.startsWith('database'));
  });
  for (const id of ids) {
    await page.evaluate(async (target) => {
      const { openStoredCase } = await import('../../src/bl/case/openStoredCase.ts');
      const { pageFramework } = await import('../../src/core/pageFramework.ts');
      await openStoredCase(2101);
      pageFramework.goToLeft(`#${target}`);
    }, id);
    await expectPage(page, id);
    await check(id);
  }
}

test('keeps every page usable with a screen reader and with weak eyesight', async ({ page }) => {
  await page.addInitScript(axe.source);
  await visitAll(page, async (id) => expect.soft(await page.evaluate(findBarriers), id).toEqual([]));
});

interface Faults {
  /** Words that are split between two lines. */
  readonly brokenWords: string[];
  /** Elements that extend beyond the right edge of the screen. */
  readonly outside: string[];
  /** Buttons, links and fields that are too small for a finger. */
  readonly smallTargets: string[];
}

/** Returns the layout faults. Runs in the browser. */
function findFaults(): Faults {
  const shown = document.querySelector('.page.current') ?? document.body;
  const seen = [...shown.querySelectorAll<HTMLElement>('*')].filter((element) => element.checkVisibility());
  const name = ({ id, className, textContent }: HTMLElement) =>
    `${id || className}: ${textContent.trim().slice(0, 40)}`;

  const lines = (node: Node, start: number, end: number) => {
    const range = document.createRange();
    range.setStart(node, start);
    range.setEnd(node, end);
    return new Set([...range.getClientRects()].map(({ top }) => Math.round(top))).size;
  };
  const texts = seen.flatMap((element) => [...element.childNodes].filter((node) => node instanceof Text));
  const brokenWords = texts.flatMap((text) =>
    [...text.data.matchAll(/[^\s-]+/g)]
      .filter(({ 0: word, index }) => lines(text, index, index + word.length) > 1)
      .map(([word]) => word),
  );

  const outside = seen.filter((element) => element.getBoundingClientRect().right > innerWidth + 1).map(name);

  const isSmall = (control: HTMLElement) => {
    const { width, height } = (control.closest('label') ?? control).getBoundingClientRect();
    return width < 44 || height < 44;
  };
  const controls = seen.filter((element) => element.matches('button, input, select, textarea, a[href]'));
  return { brokenWords, outside, smallTargets: controls.filter(isSmall).map(name) };
}

test('lays out every page correctly with long words, with large letters and on the smallest phone', async ({
  page,
}) => {
  const browser = await page.context().newCDPSession(page);
  await visitAll(page, async (id) => {
    await page.evaluate(async (bundle) => {
      (await import('../../src/core/labels.ts')).activateBundle(bundle);
      await (await import('../../src/bl/onScreen.ts')).onScreen.labelsChanged.raise();
    }, longWords);
    for (const [width, scale] of [
      [390, 1],
      [320, 1],
      [390, 1.5],
      [320, 1.5],
    ] as const) {
      await page.setViewportSize({ width, height: 844 });
      await browser.send('Emulation.setEmulatedOSTextScale', { scale });
      const { brokenWords, ...faults } = await page.evaluate(findFaults);
      const message = `${id}, ${width}px wide, letters of ${scale * 100} %`;
      expect.soft(faults, message).toEqual({ outside: [], smallTargets: [] });
      // On the smallest phone, the longest words in large letters do not fit into one line.
      if (width > 320 || scale === 1) expect.soft(brokenWords, message).toEqual([]);
    }
  });
});
