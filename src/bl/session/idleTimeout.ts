/**
 * Signs the user out if nobody has touched the app for some time. A phone stops the timers of an app in the background,
 * so the time is also checked when the user returns.
 */
import { log } from '../../core/log.ts';
import { type Stopwatch, startStopwatch } from '../../platform/stopwatch.ts';
import { onUserInput } from '../../platform/userInput.ts';
import { onScreen } from '../onScreen.ts';
import { casePurge } from '../sync/casePurge.ts';
import { caseSyncChoice } from '../sync/caseSyncChoice.ts';

/** Milliseconds that running work still has to finish before the user is signed out. */
const delay = 1000;

let stopwatch: Stopwatch | undefined;
let lastInput = 0;
let timer: ReturnType<typeof setTimeout> | undefined;
let stopListening = () => {};

const now = () => stopwatch?.read() ?? 0;
const remaining = () => Math.max(0, lastInput + idleTimeout.timeout - now());

/** Starts the time until the sign-out again, unless this time has already passed. */
function noteInput(): void {
  if (remaining() > 0) lastInput = now();
}

/** The longest time of a timer in a browser, in milliseconds. A longer timer would end at once. */
const longestTimer = 2 ** 31 - 1;

function wait(time: number, then: () => void): void {
  clearTimeout(timer);
  timer = setTimeout(then, Math.min(time, longestTimer));
}

function check(): void {
  const time = remaining();
  if (time > 0) wait(time, check);
  else wait(delay, () => signOut(1049));
}

function signOut(number: number): void {
  idleTimeout.stop();
  caseSyncChoice.isForced = false;
  caseSyncChoice.reset();
  casePurge.removeCasesOfCalendar().catch(log);
  void onScreen.timedOut.raise(number);
}

export const idleTimeout = {
  /**
   * Milliseconds without a touch until the user is signed out. After a single sign-on, this is the time for which the
   * sign-on is valid.
   */
  timeout: 30 * 60 * 1000,
  enabled: false,

  start(): void {
    idleTimeout.stop();
    idleTimeout.enabled = true;
    stopwatch = startStopwatch();
    lastInput = now();
    stopListening = onUserInput(noteInput);
    check();
  },

  stop(): void {
    idleTimeout.enabled = false;
    clearTimeout(timer);
    stopListening();
    stopwatch?.stop();
  },

  onResume(): void {
    if (!idleTimeout.enabled) return;
    wait(delay, () => (remaining() > 0 ? check() : signOut(1050)));
  },
};
