/*
 * Prints the page's console messages and errors while the app opens and for eight seconds after
 * entering.
 */
import { test, openApp, chooseCustomer, enter } from './fixtures.ts';
test('x', async ({ page }) => { page.on('console', m => console.log(m.text())); page.on('pageerror', m => console.log('PE', m)); await openApp(page); await chooseCustomer(page); await enter(page); await page.waitForTimeout(8000); });
