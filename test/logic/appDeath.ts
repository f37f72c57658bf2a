/** A phone ends an app without asking it: between any two of its steps, which then all fail until the next start. */
import { type Mock, vi } from 'vitest';
import type { callEngine } from '../../src/database/connection.ts';

/** The app is closed before its next step number `left`: a change of a database, a request, or a reply. */
export const death = { left: Number.POSITIVE_INFINITY, inTransaction: false };

function takeStep(): void {
  if (--death.left <= 0) throw new Error('The app is closed.');
}

/** For an engine that the test has mocked. */
export function countSteps(engine: typeof callEngine): void {
  const mock = engine as unknown as Mock<(...values: readonly unknown[]) => unknown>;
  const real = mock.getMockImplementation() as (...values: readonly unknown[]) => unknown;
  mock.mockImplementation(async (...values) => {
    const sql = String(values[2] ?? '');
    // Half a transaction is none, so between its statements there is nothing to try.
    if (/^\s*(BEGIN|UPDATE)/.test(sql) && !death.inTransaction) takeStep();
    if (sql === 'BEGIN IMMEDIATE') death.inTransaction = true;
    if (sql === 'COMMIT' || sql === 'ROLLBACK') death.inTransaction = false;
    return real(...values);
  });
  const { fetch } = globalThis;
  vi.stubGlobal('fetch', async (url: string, options: RequestInit) => {
    takeStep();
    const reply = await fetch(url, options);
    takeStep();
    return reply;
  });
}
