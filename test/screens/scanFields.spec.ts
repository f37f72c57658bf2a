import { expect, test } from '@playwright/test';

test('enters the separator of a barcode into the field, in whatever way the scanner types it', async ({
  page,
}) => {
  const body = '<title>-</title><input id="txtUsageCatalog" data-takes-scans="focused"><input id="txtNotes">';
  await page.route('**/empty', (route) => route.fulfill({ contentType: 'text/html', body }));
  await page.goto('/empty');
  await page.evaluate(async () => (await import('../../src/ui/commonHandlers.ts')).setupCommonHandlers());
  const field = page.locator('#txtUsageCatalog');

  await field.focus();
  await page.keyboard.type('10L2');
  await page.keyboard.press('Control+]');
  await page.keyboard.type('21S3');
  await expect(field).toHaveValue('10L2\u001D21S3');

  // Some scanners type the separator as an Alt code, which the browser reports as a character without a key.
  const browser = await page.context().newCDPSession(page);
  await browser.send('Input.dispatchKeyEvent', { type: 'char', text: '\u001D' });
  // A desktop browser reports Ctrl+] twice: as a key and as a character. Only one separator must be entered.
  const key = { modifiers: 2, key: ']', code: 'BracketRight', text: '\u001D' };
  await browser.send('Input.dispatchKeyEvent', { type: 'keyDown', ...key });
  // A phone's keyboard inserts a whole text without reporting any keys.
  await page.keyboard.insertText('11250101\u001D~');
  await expect(field).toHaveValue('10L2\u001D21S3\u001D\u001D11250101\u001D');

  await page.locator('#txtNotes').press('Control+]');
  await expect(page.locator('#txtNotes')).toHaveValue('');
});

test('presses the button with the focus for each press of the space bar, but for no key of a scan', async ({
  page,
}) => {
  const browser = await page.context().newCDPSession(page);
  /** Types Enter twice, as some scanners do. Sets the time of each key, because a busy machine can delay the keys. */
  const endScan = async () => {
    const key = { key: 'Enter', code: 'Enter', text: '\r', windowsVirtualKeyCode: 13 };
    const now = Date.now() / 1000;
    for (const timestamp of [now, now + 0.02]) {
      await browser.send('Input.dispatchKeyEvent', { type: 'keyDown', ...key, timestamp });
      await browser.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key, timestamp });
    }
  };
  // The field of the page takes every scan ("always"), or only scans that begin in the field ("focused").
  const cases: [takesScans: string, keys: string, presses: number, scanned: string][] = [
    ['always', 'Space Space Enter Space', 4, ''],
    ['always', 'Space A Space 1 EndOfScan', 1, 'A 1'],
    ['focused', 'A Space 1 Space EndOfScan', 0, ''],
    ['focused', 'A Space EndOfScan Space Enter', 2, ''],
    ['focused', 'A ArrowDown Space', 1, ''],
  ];
  for (const [takesScans, keys, presses, scanned] of cases) {
    const body = `<title>-</title><section class="page current">
      <button onclick="value++" value="0">-</button><input data-takes-scans="${takesScans}"></section>`;
    await page.route('**/empty', (route) => route.fulfill({ contentType: 'text/html', body }));
    await page.goto('/empty');
    await page.evaluate(async () => (await import('../../src/ui/commonHandlers.ts')).setupCommonHandlers());
    const button = page.getByRole('button');
    await button.focus();
    for (const key of keys.split(' ')) await (key === 'EndOfScan' ? endScan() : page.keyboard.press(key));
    await expect(button, keys).toHaveAttribute('value', String(presses));
    await expect(page.locator('input'), keys).toHaveValue(scanned);
  }
});

test('chooses no other quantity in a list that has the focus when a scan begins', async ({ page }) => {
  const body = `<title>-</title><select><option>1</option><option>3</option><option>7</option></select>`;
  await page.route('**/empty', (route) => route.fulfill({ contentType: 'text/html', body }));
  await page.goto('/empty');
  await page.evaluate(async () => (await import('../../src/ui/commonHandlers.ts')).setupCommonHandlers());
  const list = page.getByRole('combobox');
  await list.focus();
  await page.keyboard.press('ArrowDown');
  await page.keyboard.type('700189');
  await page.keyboard.press('Enter');
  await expect(list).toHaveValue('3');
});
