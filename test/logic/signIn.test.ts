/** Sign-ins that overlap, against the sample company. */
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

async function requests(service: string): Promise<number> {
  return (await company.requests()).filter((request) => request.service === service).length;
}

beforeAll(async () => {
  company = await openCompany();
  setUp.set(defaultPreferences);
});

afterAll(() => company.close());

/** The server thinks about the first sign-in for a while. */
beforeEach(async () => {
  await company.dev('reset');
  await company.dev('reply', { service: 'login', delay: 0.5 });
});

test('another user takes the place of one who still waits; the late answer changes nothing', async () => {
  const late = signIn('rep7');
  await vi.waitFor(async () => expect(await requests('login')).toBe(1), 20_000);
  expect(await signIn('tech4')).toBe('loadingCaseFromTheServer');
  expect(await late).toBeUndefined();
  expect(currentSession.select().userName).toBe('tech4');
  expect(await requests('getSettingsMultiBranchV4')).toBe(1);
});

test.each(['login', 'getSettingsMultiBranchV4'])(
  'two taps are one sign-in, and nobody gets in who has left the page during %s',
  async (service) => {
    const before = currentSession.select();
    await company.dev('reply', { service, delay: 0.5 });
    const taps = [signIn('rep8'), signIn('rep8')];
    await vi.waitFor(async () => expect(await requests(service)).toBe(1), 20_000);
    cancelSignIn();
    expect(await Promise.all(taps)).toEqual([undefined, undefined]);
    expect(currentSession.select()).toEqual(before);
    expect(await requests('login')).toBe(1);
  },
);

test('blanks around a name do not count, and a name is kept once it has let somebody in', async () => {
  expect(await signIn(' rep7 ')).toBe('loadingCaseFromTheServer');
  expect(currentSession.select().userName).toBe('rep7');
  await expect(signIn('rep9')).rejects.toMatchObject({ number: 2104 });
  expect(historyLogin.getLatestUsername()).toBe('rep7');
});

test('a wrong password is called wrong, also when later requests get no answer', async () => {
  await company.dev('reply', { service: 'login', drop: 'before', times: 5 });
  await expect(signIn('rep7', 'north', 'Secret13')).rejects.toMatchObject({ number: 2104 });
  expect(await requests('login')).toBe(6);
});

test('a device without the server lets in the user of its last sign-in alone', async () => {
  vi.spyOn(idleTimeout, 'start').mockReturnValue();
  for (const userName of ['rep7', 'rep8']) await signIn(userName);
  await company.dev('reply', { service: 'login', drop: 'before', times: 12 });
  await expect(signIn('rep7')).rejects.toMatchObject({ number: 2108 });
  expect(currentSession.select().userName).toBe('rep8');
  expect(await signIn('rep8')).toBe('home');
});

test('without the server, too, a user gets into the customer that was chosen', async () => {
  for (const customer of ['north', 'harbor']) await signIn('rep7', customer);
  const { userId } = currentSession.select();
  await company.dev('reply', { service: 'login', drop: 'before', times: 12 });
  expect(await signIn('rep7')).toBe('home');
  expect(currentSession.select()).toMatchObject({ customer: 'north', userId });
});
