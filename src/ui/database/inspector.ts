/** Pages that show what is stored on the device. Only development builds have them. */
import { html, render } from 'lit-html';
import { showError } from '../../core/dialogs.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { getLocalStorage, getTables } from '../../database/inspector.ts';
import { element, onTap, type Page, pageHeader, type Screen } from '../page.ts';

const entries = [
  ['databaseSQL', 'SQL'],
  ['databaseLocalStorage', 'LocalStorage'],
  ['databaseConsole', 'Console'],
] as const;

const pages: readonly Page[] = [
  {
    id: 'database',
    markup: html`
      ${pageHeader({ title: html`Database`, back: 'databaseBack' })}
      <div class="content">
        <ul class="list">
          ${entries.map(
            ([page, name]) =>
              html`<li><button id="${page}Open" class="row next" type="button">${name}</button></li>`,
          )}
        </ul>
      </div>
    `,
  },
  {
    id: 'databaseSQL',
    markup: html`
      ${pageHeader({ title: html`Database SQL`, back: 'databaseSQLBack' })}
      <div class="content"><ul id="databaseTables" class="list"></ul></div>
    `,
  },
  {
    id: 'databaseLocalStorage',
    markup: html`
      ${pageHeader({ title: html`Database Local Storage`, back: 'databaseLocalStorageBack' })}
      <div class="content"><ul id="databaseEntries" class="list"></ul></div>
    `,
  },
  {
    id: 'databaseConsole',
    markup: html`
      ${pageHeader({
        title: html`Database Console`,
        back: 'databaseConsoleBack',
        action: html`<button id="btnDatabaseConsoleClear" class="action" type="button">Clear</button>`,
      })}
      <div class="content"><textarea id="txtDatabaseConsole" rows="12" style="width: 100%" aria-label="Console"></textarea></div>
    `,
  },
];

function showList(id: string, rows: readonly (readonly [label: string, value: string | number])[]): void {
  const items = rows.map(
    ([label, value]) => html`<li class="row"><span>${label}</span><small class="value">${value}</small></li>`,
  );
  render(items, element(id));
}

async function open(): Promise<void> {
  const tables = await getTables();
  showList(
    'databaseTables',
    tables.map(({ table, rows }) => [table, rows]),
  );
  showList(
    'databaseEntries',
    getLocalStorage().map(({ key, value }) => [key, value]),
  );
  pageFramework.goToLeft('#database');
}

/** Stands beside the version, out of the way of those who try the app. */
function addOpener(): void {
  const opener = document.createElement('button');
  opener.id = 'btnDatabase';
  opener.type = 'button';
  opener.className = 'plain';
  opener.textContent = 'Database';
  opener.onclick = () => void open().catch(showError);
  element('version').after(opener);
}

export const databaseScreen: Screen = {
  pages,
  setUp() {
    addOpener();
    for (const { id } of pages) onTap(`${id}Back`, () => pageFramework.goBack());
    for (const [page] of entries) onTap(`${page}Open`, () => pageFramework.goToLeft(`#${page}`));
    onTap('btnDatabaseConsoleClear', () => {
      element<HTMLTextAreaElement>('txtDatabaseConsole').value = '';
    });
  },
};
