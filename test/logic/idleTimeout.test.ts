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
  ['continues the session if the user touches the phone a minute before the session ends', -60_000, []],
  // Somebody who finds the phone can touch the screen before the app has checked the time.
  ['ends the session even if somebody touches the phone directly after the time has run out', 1, [1050]],
])('%s', async (_, late, numbers) => {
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
