/*
 * Checks signing in against a development server: late answers, double taps, cancelled attempts,
 * wrong passwords and a server that does not answer. Each test starts with a reset server whose
 * first answer to a login is delayed, and any further replies that a test orders come after that
 * one. The session and the remembered names stay on the device between tests, so a test compares
 * with the state before it or signs in first.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { idleTimeout } from '../../src/bl/session/idleTimeout.ts';
import { cancelSignIn, handleSignIn } from '../../src/bl/session/signIn.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { historyLogin } from '../../src/database/session/historyLogin.ts';
import { defaultPreferences, setUp } from '../../src/database/session/setUp.ts';
import { type Client, openCompany } from './devserverClient.ts';

let company: Client;

const signIn = (userName: string, customer = 'north', password = 'Secret12') =>
  handleSignIn({ customer, userName, password }, async () => true);

/**
 * Counts the requests for a service that the server has received since its last reset.
 */
async function requests(service: string): Promise<number> {
  return (await company.requests()).filter((request) => request.service === service).length;
}

beforeAll(async () => {
  company = await openCompany();
  setUp.set(defaultPreferences);
});

afterAll(() => company.close());

/** Restores the sample company, and delays its answer to the first sign-in. */
beforeEach(async () => {
  await company.dev('reset');
  await company.dev('reply', { service: 'login', delay: 0.5 });
});

test('ignores the late answer to a sign-in if another user has signed in since', async () => {
  const late = signIn('rep7');
  // The second sign-in must start only after the server has the first request. Otherwise it could
  // get the delayed answer itself, and the order would be reversed.
  await vi.waitFor(async () => expect(await requests('login')).toBe(1), 20_000);
  expect(await signIn('tech4')).toBe('loadingCaseFromTheServer');
  expect(await late).toBeUndefined();
  expect(currentSession.select().userName).toBe('tech4');
  // Only the second user's settings are requested, so the outdated sign-in stops before its next
  // step.
  expect(await requests('getSettingsMultiBranchV4')).toBe(1);
});

test.each(['login', 'getSettingsMultiBranchV4'])(
  'sends one sign-in for two taps, and signs nobody in if the user leaves the page during %s',
  async (service) => {
    // Earlier tests may have left a user signed in. Cancelling must leave that session as it was,
    // not clear it.
    const before = currentSession.select();
    await company.dev('reply', { service, delay: 0.5 });
    const taps = [signIn('rep8'), signIn('rep8')];
    // The user leaves only when the request under test is on its way, once during the login itself
    // and once during the download of the settings after it.
    await vi.waitFor(async () => expect(await requests(service)).toBe(1), 20_000);
    cancelSignIn();
    expect(await Promise.all(taps)).toEqual([undefined, undefined]);
    expect(currentSession.select()).toEqual(before);
    expect(await requests('login')).toBe(1);
  },
);

test('ignores spaces around a user name, and remembers a name only after a successful sign-in', async () => {
  expect(await signIn(' rep7 ')).toBe('loadingCaseFromTheServer');
  expect(currentSession.select().userName).toBe('rep7');
  // The refused name must not replace the last one that succeeded.
  await expect(signIn('rep9')).rejects.toMatchObject({ number: 2104 });
  expect(historyLogin.getLatestUsername()).toBe('rep7');
});

test('reports a wrong password, even if the repeated requests get no answer', async () => {
  // The delayed reply from beforeEach is used first and carries the refusal. The five requests
  // after it get no answer, which makes 1 + 5 = 6 logins. The refusal must win over the missing
  // answers.
  await company.dev('reply', { service: 'login', drop: 'before', times: 5 });
  await expect(signIn('rep7', 'north', 'Secret13')).rejects.toMatchObject({ number: 2104 });
  expect(await requests('login')).toBe(6);
});

test('signs in only the last user of the device if the server does not answer', async () => {
  // The idle timer is not needed here, so its start is replaced by a function that does nothing.
  vi.spyOn(idleTimeout, 'start').mockReturnValue();
  for (const userName of ['rep7', 'rep8']) await signIn(userName);
  // Enough lost requests for two sign-ins with six attempts each.
  await company.dev('reply', { service: 'login', drop: 'before', times: 12 });
  // Both users have signed in on this device, but rep8 was the last. For rep7 the missing answer
  // is therefore an error, and the session stays with rep8.
  await expect(signIn('rep7')).rejects.toMatchObject({ number: 2108 });
  expect(currentSession.select().userName).toBe('rep8');
  expect(await signIn('rep8')).toBe('home');
});

test('signs the user in at the selected customer, even if the server does not answer', async () => {
  // Harbor comes last, so the sign-in without a server has to switch back to north and not reuse
  // the latest customer.
  for (const customer of ['north', 'harbor']) await signIn('rep7', customer);
  const { userId } = currentSession.select();
  await company.dev('reply', { service: 'login', drop: 'before', times: 12 });
  expect(await signIn('rep7')).toBe('home');
  expect(currentSession.select()).toMatchObject({ customer: 'north', userId });
});
