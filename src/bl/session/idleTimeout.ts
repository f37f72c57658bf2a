/**
 * Signs the user out of an app that nobody touches. A phone stops all timers of an app in the background, so the time
 * is looked at again when the app comes back.
 */
import { log } from '../../core/log.ts';
import { type Stopwatch, startStopwatch } from '../../platform/stopwatch.ts';
import { onUserInput } from '../../platform/userInput.ts';
import { onScreen } from '../onScreen.ts';
import { casePurge } from '../sync/casePurge.ts';
import { caseSyncChoice } from '../sync/caseSyncChoice.ts';

/** Lets what else happens at that moment come to an end. */
const delay = 1000;

let stopwatch: Stopwatch | undefined;
let lastInput = 0;
let timer: ReturnType<typeof setTimeout> | undefined;
let stopListening = () => {};

const now = () => stopwatch?.read() ?? 0;
const remaining = () => Math.max(0, lastInput + idleTimeout.timeout - now());

/** Once the time is over, a touch does not bring it back. */
function noteInput(): void {
  if (remaining() > 0) lastInput = now();
}

/** A browser's timer takes no longer time, and would end at once. */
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
  /** Milliseconds without input; a single sign-on sets the length of its session. */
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

  /** The app is back from the background. */
  onResume(): void {
    if (!idleTimeout.enabled) return;
    wait(delay, () => (remaining() > 0 ? check() : signOut(1050)));
  },
};
