import { expect, test } from '@playwright/test';

test('the separator of a barcode reaches its field, however the scanner types it', async ({ page }) => {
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

  // A key without a name, as an Alt code gives it.
  const browser = await page.context().newCDPSession(page);
  await browser.send('Input.dispatchKeyEvent', { type: 'char', text: '\u001D' });
  // A desktop browser reports a press after the key.
  const key = { modifiers: 2, key: ']', code: 'BracketRight', text: '\u001D' };
  await browser.send('Input.dispatchKeyEvent', { type: 'keyDown', ...key });
  // As a phone's own keyboard does.
  await page.keyboard.insertText('11250101\u001D~');
  await expect(field).toHaveValue('10L2\u001D21S3\u001D\u001D11250101\u001D');

  await page.locator('#txtNotes').press('Control+]');
  await expect(page.locator('#txtNotes')).toHaveValue('');
});
