/** Tests which requests are repeated if the phone has stopped the app before the answer arrived. */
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
  // Forms are not requested again, because the server sends an e-mail for each request.
  ['getCasePDF', 1],
  ['getCasePDFSEF', 1],
  ['updateCasePO', 1],
] as const)(
  'sends %s %i time(s) in total if the phone interrupts the first request',
  async (service, times) => {
    await company.dev('reset');
    await company.dev('reply', { service, drop: 'before' });
    await methods[service]({} as never);
    expect((await company.requests()).map((request) => request.service)).toEqual(Array(times).fill(service));
  },
);
