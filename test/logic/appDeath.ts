/**
 * Simulates a phone that closes the app without a warning. From then on, every step fails until the test starts the app
 * again.
 */
import { type Mock, vi } from 'vitest';
import type { callEngine } from '../../src/database/connection.ts';

/**
 * `left`: the app is closed before this step, where 1 is the next. Steps are changes of a database, requests and
 * replies.
 */
export const death = { left: Number.POSITIVE_INFINITY, inTransaction: false };

function takeStep(): void {
  if (--death.left <= 0) throw new Error('The app is closed.');
}

/** `engine` must be a mock of `callEngine` that calls the real function. */
export function countSteps(engine: typeof callEngine): void {
  const mock = engine as unknown as Mock<(...values: readonly unknown[]) => unknown>;
  const real = mock.getMockImplementation() as (...values: readonly unknown[]) => unknown;
  mock.mockImplementation(async (...values) => {
    const sql = String(values[2] ?? '');
    // A transaction is one step, because SQLite undoes an interrupted transaction.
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
