/**
 * Covers the pages with an overlay while the app waits for the database or the server. After ten seconds the overlay
 * asks the user to be patient. After a minute a message replaces the overlay, because the work may never end. The work
 * itself is not stopped.
 */
import { afterAwake } from './awakeTime.ts';
import { errorAlert, isDialogOpen, showError } from './dialogs.ts';
import { message } from './messages.ts';
import { drawLoadingOverlay } from './overlays.ts';

export const patienceAfter = 10_000;
const giveUpAfter = 60_000;

/** A piece of work for which the pages are covered. */
interface Claim {
  /** The text on the overlay while a case is being saved. Undefined for all other work. */
  readonly waitText: string | undefined;
  /** Called when the overlay is removed although the work is still running. */
  readonly onGivenUp: () => void;
  /** Called when the work has taken a minute. A returned text is shown instead of the usual message. */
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
  // The work waits for the user's answer, so the time limit of one minute starts again.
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

/** Covers the pages until the returned function is called. */
export function cover(waitText?: string, onGivenUp = () => {}, onLate?: Claim['onLate']): () => void {
  const claim: Claim = { waitText, onGivenUp, onLate };
  claims.add(claim);
  showLast();
  return () => {
    if (claims.delete(claim)) showLast();
  };
}

/**
 * Covers the pages while `work` runs, and resolves with its result. Resolves with undefined if the work fails, after
 * showing the error, or if the work takes more than a minute. The work can call `isAwaited` to find out whether the
 * user is still waiting.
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
