/**
 * Covers the pages with an overlay while the app waits for the database or the server. The overlay is removed when the
 * last piece of work ends. After ten seconds the overlay asks the user to be patient. After a minute the overlay is
 * removed and a message is shown, because the work may never end. The work itself is not stopped.
 */
import { afterAwake } from './awakeTime.ts';
import { errorAlert, isDialogOpen, showError } from './dialogs.ts';
import { message } from './messages.ts';
import { drawLoadingOverlay } from './overlays.ts';

/** Milliseconds of waiting after which the user is asked to be patient. */
export const patienceAfter = 10_000;
const giveUpAfter = 60_000;

/** A piece of work for which the pages are covered. */
interface Claim {
  /** The text on the overlay while a case is being saved. Undefined for all other work. */
  readonly waitText: string | undefined;
  /** Called when the overlay is removed although the work is still running. */
  readonly onGivenUp: () => void;
  /** Called when the work has taken a minute. If a text is returned, the user sees it instead of the usual message. */
  readonly onLate?: (() => string | undefined) | undefined;
}

const claims = new Set<Claim>();
let timers: (() => void)[] = [];

/** Removes the overlay even if work is still running, for example when the user is signed out. */
export function uncoverAll(): void {
  const givenUp = [...claims];
  claims.clear();
  for (const { onGivenUp } of givenUp) onGivenUp();
  showLast();
}

function giveUp(): void {
  // An open dialog means that the work waits for an answer of the user, so the minute starts again.
  if (isDialogOpen()) {
    showLast();
    return;
  }
  const texts = [...claims].flatMap(({ onLate }) => onLate?.() ?? []);
  uncoverAll();
  void errorAlert(2096, texts[0] ?? message('activitySupportMsg'));
}

/** Shows the overlay for the newest work, and restarts the time limits. Removes the overlay if no work is running. */
function showLast(): void {
  for (const cancel of timers) cancel();
  const claim = [...claims].at(-1);
  drawLoadingOverlay(claim && { waitText: claim.waitText, isDelayed: false });
  if (!claim) {
    timers = [];
    return;
  }
  const askForPatience = () => drawLoadingOverlay({ waitText: claim.waitText, isDelayed: true });
  timers = [afterAwake(patienceAfter, askForPatience), afterAwake(giveUpAfter, giveUp)];
}

/** Covers the pages until the returned function is called. `waitText` is given only while a case is being saved. */
export function cover(waitText?: string, onGivenUp = () => {}, onLate?: Claim['onLate']): () => void {
  const claim: Claim = { waitText, onGivenUp, onLate };
  claims.add(claim);
  showLast();
  return () => {
    if (claims.delete(claim)) showLast();
  };
}

/**
 * Covers the pages while `work` runs, and resolves with its result. If the work fails, shows the error and resolves
 * with undefined. If the work takes more than a minute, resolves with undefined too, but the work continues. The work
 * can call `isAwaited` to find out whether the user is still waiting.
 */
export function underOverlay<T>(
  work: (isAwaited: () => boolean) => Promise<T>,
  waitText?: string,
  onLate?: Claim['onLate'],
): Promise<T | undefined> {
  return new Promise((resolve) => {
    let isAwaited = true;
    const giveUpWaiting = () => {
      isAwaited = false;
      resolve(undefined);
    };
    const uncover = cover(waitText, giveUpWaiting, onLate);
    const run = async () => {
      try {
        resolve(await work(() => isAwaited));
      } catch (error) {
        void showError(error);
        resolve(undefined);
      } finally {
        uncover();
      }
    };
    void run();
  });
}
