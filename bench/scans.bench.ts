/**
 * Measures how long the browser needs to update the page of used units when a barcode appears in the scan field or
 * disappears from it. The page also shows a list of 300 used units.
 */
import '../src/ui/look.css';
import { beginCase } from '../src/bl/case/newCase.ts';
import { currentCase } from '../src/bl/case/openCase.ts';
import { account } from '../src/bl/session/account.ts';
import { pageFramework } from '../src/core/pageFramework.ts';
import { executeNonQuery } from '../src/database/commands.ts';
import { createCustomer } from '../src/database/customerDatabase.ts';
import { currentSession } from '../src/database/session/currentSession.ts';
import { scanPage } from '../src/ui/usage/scanPage.ts';
import { time } from './timing.ts';

const userId = 1007;
const count = 300;
const scans = 20;

async function fill(): Promise<void> {
  const ids = Array.from({ length: count }, (_, index) => index + 1);
  await executeNonQuery(
    'customer',
    `INSERT INTO usage (userId, caseId, catalog, lotCode, quantity, description, committedToServer, date)
    SELECT ?, ?, 700000 + value, 'L' || value, 1, 'Cerclage cable with crimp, titanium', 0, value FROM json_each(?)`,
    [userId, currentCase.get()?.id ?? 0, JSON.stringify(ids)],
  );
}

async function seen(): Promise<void> {
  do await new Promise(requestAnimationFrame);
  while (!document.querySelector('#ulUsageCatalogs .line'));
}

export async function run(): Promise<string[]> {
  await createCustomer('north');
  currentSession.save({ ...currentSession.select(), customer: 'north', userId });
  account.branches = [1];
  await beginCase('loaner', 'list');
  await fill();
  const pages = document.body.appendChild(document.createElement('main'));
  pages.id = 'pages';
  scanPage.setUp(pages);
  const opened = await time(() => {
    pageFramework.showFirst(scanPage.id);
    return seen();
  });
  const field = document.querySelector<HTMLInputElement>('#txtUsageCatalog');
  if (!field) throw new Error('There is no field for barcodes.');
  const changes = await time(() => {
    for (const text of Array(scans).fill(['0102', '']).flat()) {
      field.value = text;
      // This forces the browser to calculate the layout of the whole page.
      field.getBoundingClientRect();
    }
  });
  return [
    `${count} lines: on the page after ${opened.toFixed(0)} ms`,
    `a barcode in its field, or out of it: ${(changes / scans / 2).toFixed(1)} ms (aim: below 5)`,
  ];
}
