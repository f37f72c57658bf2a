import { expect, test, vi } from 'vitest';
import { lastRequest } from '../../src/ui/reports/lastRequest.ts';

test('ignores the late answer to an earlier request', async () => {
  const ask = lastRequest();
  const show = vi.fn();
  let answer = (_month: string): void => undefined;
  const early = new Promise<string>((resolve) => (answer = resolve));
  const first = ask(() => early, show);
  await ask(async () => 'June', show);
  answer('May');
  await first;
  expect(show.mock.calls).toEqual([['June']]);
});
