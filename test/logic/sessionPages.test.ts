// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { downloadList, type ItemProgress } from '../../src/bl/sync/downloadList.ts';
import { updateLanguage } from '../../src/bl/sync/updateData.ts';
import { pageFramework } from '../../src/core/pageFramework.ts';
import { defaultPreferences } from '../../src/database/session/setUp.ts';
import { customerSelectPage } from '../../src/ui/session/customerSelect.ts';
import { settingsPage } from '../../src/ui/settings/settings.ts';
import { localDataPage } from '../../src/ui/sync/localData.ts';
import { drawn } from './drawn.ts';

// Both functions are replaced by ones that resolve at once, so a click on the settings page starts
// no download. A test can give updateLanguage another behaviour for a single call.
vi.mock(import('../../src/bl/sync/updateData.ts'), () => ({
  updateLanguage: vi.fn(async () => undefined),
  updateLocalDatabase: vi.fn(async () => undefined),
}));

test('lets the user add a customer only with a name, and lists the customers that the device knows', () => {
  const isReady = (newCustomer: string) =>
    !drawn(customerSelectPage, { newCustomer }).querySelector<HTMLButtonElement>('#btnCustomerSelect')
      ?.disabled;
  // A name made only of spaces counts as no name. The first result also proves that the button
  // exists, because isReady gives true if the button is missing.
  expect([isReady(' '), isReady('north')]).toEqual([false, true]);
  expect(drawn(customerSelectPage, {}).querySelector('#ulCustomerSelect')).toBeNull();
  const known = drawn(customerSelectPage, { known: ['north', 'south'], selected: 'south' });
  expect(known.querySelector('.selected')?.textContent).toContain('south');
});

test('disables the reset of the password if the last sign-in has returned no address for it', () => {
  const row = (resetPasswordURL: string) =>
    drawn(settingsPage, { resetPasswordURL }).querySelector<HTMLButtonElement>('#lnkResetPassword');
  // A missing button would give undefined, which equals neither true nor false, so the comparison
  // also checks that the row is drawn.
  expect([row('')?.disabled, row('https://north.example/do')?.disabled]).toEqual([true, false]);
  const offLine = drawn(settingsPage, { preferences: { ...defaultPreferences, appMode: 'offLine' } });
  expect(offLine.querySelector('.activeSwitch')?.textContent).toBe('Off-line');
});

test('shows how many entries are still to be downloaded, and how many lists have failed', () => {
  // One total is a number and the other a string. They must be added as numbers: 150,000 + 55,000
  // = 205,000. The 7 entries of the waiting list are not part of the 45,000 that the page shows as
  // loaded.
  const items = new Map<string, ItemProgress>([
    ['downloadItemCatalog', { isMarked: true, state: 'running', local: 45_000, total: 150_000 }],
    ['downloadItemGtins', { isMarked: true, state: 'waiting', local: 7, total: '55000' }],
  ]);
  const line = (isDownloading: boolean) => {
    const get = (id: string): ItemProgress => items.get(id) ?? { isMarked: false, state: 'done' };
    const lists = { ...downloadList, marked: [...items.keys()], isDownloading, get };
    return drawn(localDataPage, { lists }).querySelector('.retrieved > p')?.textContent;
  };
  expect(line(true)).toBe('45,000 of 205,000 entries, lists left: 2');
  // After the download has stopped, the list that still waits counts as not loaded, like the one
  // that has failed: 1 + 1 = 2.
  items.set('downloadItemCatalog', { isMarked: true, state: 'failed' });
  expect(line(false)).toBe('Lists not loaded: 2');
});

test('opens no page when new labels arrive if the user has left the settings page', async () => {
  document.body.innerHTML =
    '<section class="page" id="settings"></section><section class="page" id="login"></section>';
  pageFramework.showFirst('settings');
  // The user leaves while the labels are on their way: the page changes inside the replaced
  // download, before its promise resolves.
  vi.mocked(updateLanguage).mockImplementationOnce(async () => pageFramework.goToLeft('#login'));
  // The spy still calls the real method, so an unwanted change of page would show both in the
  // recorded calls and in currentPage.
  const done = vi.spyOn(pageFramework, 'goToRight');
  drawn(settingsPage, {}).querySelector<HTMLButtonElement>('#btn_reset_lang')?.click();
  await vi.waitFor(() => expect(document.querySelector('#mainBackground')).toBeNull(), 10_000);
  expect([pageFramework.currentPage, done.mock.calls]).toEqual(['login', []]);
  // Wait for the end of the page animation, because its timer needs the elements of this test.
  await vi.waitFor(() => expect(document.querySelector('.leaving')).toBeNull(), 10_000);
});
