/** Tests how long a new case waits after an upload without an answer. A second upload could create the case twice. */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { caseSending, type SentCase } from '../../src/database/case/caseSending.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { mayStillArrive } from '../../src/synchronization/case/lostAnswer.ts';
import { addCase, emptyTables } from './caseSample.ts';

const clock = { uptime: 0 };
vi.mock(import('../../src/core/uptime.ts'), () => ({ uptime: () => clock.uptime }));

const session = { ...currentSession.select(), customer: 'north', userId: 7 };
const caseId = 1000;
const minute = 60_000;
const now = Date.parse('2030-03-05T08:00:00Z');

beforeEach(async () => {
  vi.useFakeTimers({ now, toFake: ['Date'] });
  await emptyTables();
  await addCase(7, caseId);
});
afterEach(() => vi.useRealTimers());

/** Starts the app `minutes` after the upload. Returns true if the case must still wait `open` minutes later. */
async function start(minutes: number, open: number): Promise<boolean> {
  clock.uptime = open * minute;
  vi.setSystemTime(now + (minutes + open) * minute);
  const sent = await caseSending.selectSent(7, caseId);
  return mayStillArrive(session, caseId, sent as SentCase);
}

test.each([
  [
    'ended before the app was closed',
    now,
    [
      [1, 0.1, true],
      [1, 1.1, false],
      [3, 0.1, false],
    ],
  ],
  [
    'was still running when the app was closed',
    undefined,
    [
      [1, 0.1, true],
      [2, 0.1, true],
      [4, 0.1, false],
    ],
  ],
  [
    'ended before the clock of the device was set back',
    now + 600 * minute,
    [
      [1, 0.1, true],
      [1, 2.1, false],
    ],
  ],
] as const)(
  'waits two minutes for the server after an unanswered upload that %s',
  async (_, endedAt, starts) => {
    await caseSending.noteSent(
      'north',
      7,
      caseId,
      { notes: '', ...(endedAt && { endedAt }) } as SentCase,
      new Map(),
    );
    for (const [minutes, open, isAwaited] of starts) expect(await start(minutes, open)).toBe(isAwaited);
  },
);
