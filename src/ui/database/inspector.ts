/** Pages that show the data stored on the device. Only development builds contain them. */
import { html } from 'lit-html';
import { pageFramework } from '../../core/pageFramework.ts';
import { getLocalStorage, getTables } from '../../database/inspector.ts';
import { type Page, page, pageHeader } from '../page.ts';
import { tapRow } from '../rows.ts';

/**
 * Pairs of a name and its value, the common shape into which both list pages turn their data, so
 * that `listPage` can draw either.
 */
type Entries = readonly (readonly [name: string, value: string | number])[];

/**
 * The button's id comes from the page's id: "databaseSQL" gives "databaseSQLBack".
 */
const back = (id: string) => ({ id: `${id}Back`, onTap: pageFramework.goBack });

/**
 * Builds a page that starts with an empty list. `read` is passed as a function, so the data is
 * read at each arrival and not when the page is built.
 */
function listPage(id: string, title: string, read: () => Promise<Entries>): Page {
  const list: Page<{ entries: Entries }> = page({
    id,
    record: { entries: [] },
    view: ({ entries }) => html`
      ${pageHeader({ title, back: back(id) })}
      <div class="content">
        <ul class="list">
          ${entries.map(
            ([name, value]) =>
              html`<li class="row"><span>${name}</span><small class="value">${value}</small></li>`,
          )}
        </ul>
      </div>
    `,
    // Until `read` has finished, the page shows the entries of the former visit. If `read` fails,
    // they stay.
    arrive: async () => list.change({ entries: await read() }),
  });
  return list;
}

/**
 * `id` must be the id of a page in `databasePages`: "databaseSQL" gives the row "databaseSQLOpen",
 * which leads to "#databaseSQL".
 */
const link = (id: string, name: string) =>
  tapRow({ id: `${id}Open`, name, kind: 'next', onTap: () => pageFramework.goToLeft(`#${id}`) });

function clearConsole(): void {
  // Within this function, the local name hides the browser's global `console`.
  const console = document.getElementById('txtDatabaseConsole') as HTMLTextAreaElement;
  console.value = '';
}

export const databasePages: readonly Page[] = [
  page({
    id: 'database',
    record: {},
    view: () => html`
      ${pageHeader({ title: 'Database', back: back('database') })}
      <div class="content">
        <ul class="list">
          ${link('databaseSQL', 'SQL')}${link('databaseLocalStorage', 'LocalStorage')}
          ${link('databaseConsole', 'Console')}
        </ul>
      </div>
    `,
  }),
  listPage('databaseSQL', 'Database SQL', async () =>
    (await getTables()).map(({ table, rows }) => [table, rows] as const),
  ),
  listPage('databaseLocalStorage', 'Database Local Storage', async () =>
    getLocalStorage().map(({ key, value }) => [key, value] as const),
  ),
  page({
    id: 'databaseConsole',
    record: {},
    // The text of the console is not in the record. It exists only in the textarea, so
    // `clearConsole` empties that element directly.
    view: () => html`
      ${pageHeader({
        title: 'Database Console',
        back: back('databaseConsole'),
        action: html`<button id="btnDatabaseConsoleClear" class="action" type="button"
          @click=${clearConsole}>Clear</button>`,
      })}
      <div class="content"><textarea id="txtDatabaseConsole" rows="12" cols="36" aria-label="Console"></textarea></div>
    `,
  }),
];
