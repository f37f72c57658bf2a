import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { signedOnUser } from '../../src/bl/session/credentials.ts';
import { idleTimeout } from '../../src/bl/session/idleTimeout.ts';
import { verifier } from '../../src/bl/session/offLine.ts';
import { isRunning, loginSSO, readSignOn, takeSignOn } from '../../src/bl/session/singleSignOn.ts';
import { STATUS_CODE } from '../../src/core/enums.ts';
import { customers } from '../../src/database/session/customers.ts';
import { defaultPreferences, setUp } from '../../src/database/session/setUp.ts';
import { startDatabases } from '../../src/database/start.ts';
import { localEntries } from '../../src/platform/localStorage.ts';
import { methods } from '../../src/synchronization/methods.ts';

vi.mock(import('../../src/core/buildSettings.ts'), async (load) => {
  const { buildSettings } = await load();
  return { buildSettings: { ...buildSettings, singleSignOnPlaceholder: 'signedon' } };
});

const claim = 'http://schemas.xmlsoap.org/ws/2005/05/identity/claims/name';
const summit = { customer: 'summit', address: 'https://id.example/?a=1', userName: '', endsAt: 0 };

beforeEach(async () => {
  await startDatabases();
  await customers.saveCustomerSSO('summit', summit.address, 1800);
  setUp.set(defaultPreferences);
});

const take = (name: string, times: object = {}) =>
  takeSignOn(summit, { Attributes: { [claim]: [name] }, ...times });

test.each([
  [{ AuthnInstant: 1000, Expire: 4600 }, 3600],
  [{ AuthnInstant: 4600, Expire: 1000 }, 1800],
  [{ AuthnInstant: 'now' }, 1800],
  [{}, 1800],
])('reads from the times %j that a sign-on lasts %i seconds', async (times, seconds) => {
  const { endsAt, userName } = await take('rep7@summit.example', times);
  expect([userName, Math.round((endsAt - Date.now()) / 1000)]).toEqual(['rep7', seconds]);
  expect(idleTimeout.timeout).toBe(seconds * 1000);
  expect(await readSignOn('summit')).toMatchObject({ userName: 'rep7', address: summit.address });
});

test('ends all sign-ons if the clock is set back, until the user signs on again at the same customer', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const isSignedOn = async (customer: string) => {
    const stored = await readSignOn(customer);
    return stored !== undefined && isRunning(stored);
  };
  const both = async () => [await isSignedOn('summit'), await isSignedOn('valley')];
  const start = Date.now();
  await customers.saveCustomerSSO('valley', summit.address, 1800);
  await customers.updateSSOTimeOut('valley', 'rep8', 1800);
  await take('rep7');
  expect(await both()).toEqual([true, true]);
  // The sign-ons end after 30 minutes. They do not begin again if the clock is set back, not even by two minutes, as a
  // network could do.
  for (const minutes of [31, 29, 10]) {
    vi.setSystemTime(start + minutes * 60_000);
    expect(await both()).toEqual([false, false]);
  }
  await take('rep7');
  expect(await both()).toEqual([true, false]);
  // Without the address, the app would ask the users of the other customer for a password.
  expect(await readSignOn('valley')).toMatchObject({ userName: '', address: summit.address });
});

test('keeps a sign-on valid if the device has no room to store the latest time', async () => {
  const signOn = await take('rep7');
  const full = vi.spyOn(localEntries, 'setItem').mockImplementation(() => {
    throw new Error('The quota is exceeded.');
  });
  onTestFinished(() => full.mockRestore());
  expect(isRunning(signOn)).toBe(true);
});

test('signs nobody in if the sign-on page sends no user name', async () => {
  await expect(take('')).rejects.toMatchObject({ number: 2104 });
  await expect(takeSignOn(summit, { Attributes: null })).rejects.toMatchObject({ number: 2104 });
});

test('refuses users in Off-line mode with message 2102 if they have not signed on before', async () => {
  setUp.change({ appMode: 'offLine' });
  await expect(take('rep8')).rejects.toMatchObject({ number: 2102 });
  setUp.change({ appMode: 'onLine' });
  await take('rep8');
  setUp.change({ appMode: 'offLine' });
  expect(await take('rep8')).toMatchObject({ userName: 'rep8' });
});

test('does not store the logo of a customer that is no longer selected', async () => {
  const data = { SSOEnabled: false, base64String: 'iVBO' };
  vi.spyOn(methods, 'checkCustomerSSO').mockResolvedValue({ status: STATUS_CODE.OK, data });
  customers.selected('north');
  await loginSSO('summit');
  expect(localEntries.getItem('logo')).toBeNull();
  await loginSSO('north');
  expect(localEntries.getItem('logo')).toBe('iVBO');
});

test('never accepts a typed password as a sign-on', () => {
  verifier.store(signedOnUser('summit', 'rep7'));
  expect(verifier.matches(signedOnUser('summit', 'rep7'))).toBe(true);
  expect(verifier.matches({ customer: 'summit', userName: 'rep7', password: 'signedon' })).toBe(false);
});
