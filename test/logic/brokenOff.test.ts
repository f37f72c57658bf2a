/** What the app asks once more when a phone has put it to sleep before the answer came. */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { methods } from '../../src/synchronization/methods.ts';
import { type Client, openCompany } from './devserverClient.ts';

vi.mock(import('../../src/platform/sleep.ts'), async (load) => ({
  ...(await load()),
  watchSleep: () => async () => true,
}));

let company: Client;

beforeAll(async () => {
  company = await openCompany();
});
afterAll(() => company.close());

test.each([
  ['getCaseNotes', 2],
  // Forms are mailed each time that they are asked for.
  ['getCasePDF', 1],
  ['getCasePDFSEF', 1],
  ['updateCasePO', 1],
] as const)('%s is sent %i times', async (service, times) => {
  await company.dev('reset');
  await company.dev('reply', { service, drop: 'before' });
  await methods[service]({} as never);
  expect((await company.requests()).map((request) => request.service)).toEqual(Array(times).fill(service));
});
