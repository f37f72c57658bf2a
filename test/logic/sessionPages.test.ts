// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { defaultPreferences } from '../../src/database/session/setUp.ts';
import { customerSelectPage } from '../../src/ui/session/customerSelect.ts';
import { settingsPage } from '../../src/ui/settings/settings.ts';
import { drawn } from './drawn.ts';

test('a device without customers offers only a new one, once it has a name', () => {
  const isReady = (newCustomer: string) =>
    !drawn(customerSelectPage, { newCustomer }).querySelector<HTMLButtonElement>('#btnCustomerSelect')
      ?.disabled;
  expect([isReady(' '), isReady('north')]).toEqual([false, true]);
  expect(drawn(customerSelectPage, {}).querySelector('#ulCustomerSelect')).toBeNull();
  const known = drawn(customerSelectPage, { known: ['north', 'south'], selected: 'south' });
  expect(known.querySelector('.selected')?.textContent).toContain('south');
});

test('the settings page greys what the last sign-in gave no address for', () => {
  const row = (resetPasswordURL: string) =>
    drawn(settingsPage, { resetPasswordURL }).querySelector<HTMLButtonElement>('#lnkResetPassword');
  expect([row('')?.disabled, row('https://north.example/do')?.disabled]).toEqual([true, false]);
  const offLine = drawn(settingsPage, { preferences: { ...defaultPreferences, appMode: 'offLine' } });
  expect(offLine.querySelector('.activeSwitch')?.textContent).toBe('Off-line');
});
