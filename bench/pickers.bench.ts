/** Measures the choice among 5,000 hospitals: the time until the first names are visible, and after each typed key. */
import '../src/ui/look.css';
import { beginCase } from '../src/bl/case/newCase.ts';
import { account } from '../src/bl/session/account.ts';
import { pageFramework } from '../src/core/pageFramework.ts';
import { executeNonQuery } from '../src/database/commands.ts';
import { createCustomer } from '../src/database/customerDatabase.ts';
import { currentSession } from '../src/database/session/currentSession.ts';
import { hospitalPage } from '../src/ui/case/casePickers.ts';
import { time } from './timing.ts';

const userId = 1007;
const count = 5000;

async function fill(): Promise<void> {
  const ids = Array.from({ length: count }, (_, index) => index + 1);
  // The ids travel as one JSON parameter, which `json_each` turns into a row for each. 7919 and
  // 5000 have no common factor, so every hospital gets a different number, and the names are out
  // of order: id 1 becomes Saint 2919, id 2 Saint 838.
  await executeNonQuery(
    'customer',
    `INSERT INTO hospitals (userId, id, name, branchId, branchName)
    SELECT ?, value, 'Hospital of Saint ' || (value * 7919 % ${count}), 1, 'Lakeshore' FROM json_each(?)`,
    [userId, JSON.stringify(ids)],
  );
  // Assigns every hospital to the user, as one string of ids separated by commas.
  await executeNonQuery(
    'customer',
    `INSERT INTO salesReps (userId, salesRepID, originalSalesRepID, salesRepName, warehouseId, branchId, hospitalIds)
    VALUES (?, ?, 1, 'Maya', 1, 1, ?)`,
    [userId, userId, ids.join()],
  );
}

const names = () => document.querySelectorAll('.names > li > label').length;

/**
 * Any visible name ends the wait, including one left from before a key. That is why `run` waits
 * for `change` first.
 */
async function seen(): Promise<void> {
  do await new Promise(requestAnimationFrame);
  while (names() === 0);
}

export async function run(): Promise<string[]> {
  await createCustomer('north');
  await fill();
  currentSession.save({ ...currentSession.select(), customer: 'north', userId });
  // Branch 1 is the one that `fill` gives to all hospitals and to the sales rep.
  account.branches = [1];
  await beginCase('loaner', 'list');
  const pages = document.body.appendChild(document.createElement('main'));
  pages.id = 'pages';
  hospitalPage.setUp(pages);
  const opened = await time(() => {
    pageFramework.showFirst(hospitalPage.id);
    return seen();
  });
  const keys = [];
  // The text gets longer and is then cleared, which brings the full list back. Each search must
  // leave at least one name, or `seen` would never resolve. The stored numbers go from 0 to 4999,
  // so 1,111 of them begin with 4 and 111 with 49.
  for (const search of ['s', 'sa', 'saint 4', 'saint 49', '']) {
    keys.push(await time(() => Promise.resolve(hospitalPage.change({ search })).then(seen)));
  }
  return [
    `${count} hospitals: on the page after ${opened.toFixed(0)} ms`,
    `narrowed after ${Math.max(...keys).toFixed(0)} ms at the slowest key (aim: below 100)`,
  ];
}
