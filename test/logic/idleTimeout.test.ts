import { expect, test, vi } from 'vitest';
import { onScreen } from '../../src/bl/onScreen.ts';
import { idleTimeout } from '../../src/bl/session/idleTimeout.ts';

const clock = { time: 0 };
let touch = () => {};
vi.mock(import('../../src/platform/stopwatch.ts'), () => ({
  startStopwatch: () => ({ read: () => clock.time, stop: () => undefined }),
}));
vi.mock(import('../../src/platform/userInput.ts'), () => ({
  onUserInput(handler: () => void) {
    touch = handler;
    return () => undefined;
  },
}));

test.each([
  ['a minute before the end', -60_000, []],
  // Whoever finds the phone touches it before the app has looked at the time.
  ['after it', 1, [1050]],
])('a touch %s of the session', async (_, late, numbers) => {
  vi.useFakeTimers();
  const ended: number[] = [];
  onScreen.timedOut.listen((number) => ended.push(number));
  clock.time = 0;
  idleTimeout.start();
  clock.time = idleTimeout.timeout + late;
  touch();
  idleTimeout.onResume();
  await vi.advanceTimersByTimeAsync(2000);
  expect(ended).toEqual(numbers);
  idleTimeout.stop();
  vi.useRealTimers();
});
