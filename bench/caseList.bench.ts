/** Measures the list of 5,000 cases: the time of the query, and then the time until the first rows are visible. */
import '../src/ui/look.css';
import { pageFramework } from '../src/core/pageFramework.ts';
import { caseHeaders } from '../src/database/case/caseHeaders.ts';
import { executeNonQuery } from '../src/database/commands.ts';
import { createCustomer } from '../src/database/customerDatabase.ts';
import { currentSession } from '../src/database/session/currentSession.ts';
import { defaultPreferences, setUp } from '../src/database/session/setUp.ts';
import { caseListPage } from '../src/ui/case/caseList.ts';
import { time } from './timing.ts';

/**
 * Both inserts and the session use this id, because the query asks for the cases of one user.
 */
const userId = 1007;
const count = 5000;

/** SQL that returns 5,000 cases, with 55 on each day. */
const cases = `
  WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < ${count - 1}),
  one AS (
    SELECT i + 2000 AS id, date('2030-01-01', '+' || (i / 55) || ' days') AS day, printf('%02d', 7 + i % 11) AS hour FROM n
  )
  SELECT id, replace(day, '-', '||') || '||' || hour || '||30' AS time, 'J. Patient ' || id AS patient FROM one`;

/**
 * Both tables are filled from the same `cases` query, so each header has its detail row under the
 * same id, 2000 to 6999. For example, i = 60 gives id 2060, 60 / 55 = 1 day after the first, and
 * hour 7 + 60 % 11 = 12, so its time is '2030||01||02||12||30'.
 */
async function fill(): Promise<void> {
  await executeNonQuery(
    'customer',
    `INSERT INTO caseHeaders (userId, id, branchId, modifiedDate, procDateTime, patient, caseStatusID, hospitalID)
    SELECT ${userId}, id, 1, '', time, patient, 1 + id % 9, id % 240 FROM (${cases})`,
  );
  await executeNonQuery(
    'customer',
    `INSERT INTO caseDetailFull (userId, id, branchId, hospitalName, physicianName, branchName, usageStatus)
    SELECT ${userId}, id, 1, 'Hospital ' || id, 'Physician ' || id, 'North', id % 4 FROM (${cases})`,
  );
}

/** Resolves when the first row is visible. */
async function seen(): Promise<void> {
  // A frame passes before the first look, so a measured time includes the wait for at least one
  // frame, even if the rows are there at once.
  do await new Promise(requestAnimationFrame);
  while (!document.querySelector('.case'));
}

export async function run(): Promise<string[]> {
  await createCustomer('north');
  await fill();
  currentSession.save({ ...currentSession.select(), customer: 'north', userId });
  setUp.set({ ...defaultPreferences, caseDownloads: 'all' });
  // Returns the milliseconds that the query took, not the cases it found.
  const query = (filter: string) =>
    time(() => caseHeaders.selectFilter(userId, 'C_procDateTime', 'all', filter));
  // The time of this first query is dropped, so that costs which arise only once stay out of the
  // two figures below.
  await query('');
  const [all, search] = [await query(''), await query('patient')];
  const pages = document.body.appendChild(document.createElement('main'));
  pages.id = 'pages';
  caseListPage.setUp(pages);
  pageFramework.showFirst(caseListPage.id);
  // The page must have its cases before they are taken from its record in the next step.
  await seen();
  // The loaded cases are set aside and then given back, so that the time until they are visible
  // contains no query. `seen` accepts any `.case` element, so the earlier rows have to be gone
  // before it looks.
  const { cases } = caseListPage.record;
  caseListPage.change({ cases: undefined });
  const drawn = await time(() => {
    caseListPage.change({ cases });
    return seen();
  });
  return [
    `${count} cases: query ${all.toFixed(0)} ms, on the page ${drawn.toFixed(0)} ms later (aim: below 100)`,
    `the query of a search that finds them all: ${search.toFixed(0)} ms`,
  ];
}
