/**
 * The overlay that covers the pages while the app waits for the database or the server. Each piece of work holds a
 * claim, and the overlay is removed with the last claim. After ten seconds the overlay asks the user for patience.
 * After a minute it is removed with a message, because a covered screen would lock the user out for good. The work
 * itself continues.
 */
import { afterAwake } from './awakeTime.ts';
import { errorAlert, isDialogOpen, showError } from './dialogs.ts';
import { message } from './messages.ts';
import { drawLoadingOverlay } from './overlays.ts';

/** Milliseconds without progress after which the user is asked for patience. */
export const patienceAfter = 10_000;
const giveUpAfter = 60_000;

interface Claim {
  /** The text on the overlay while a case is being saved. Undefined for all other work. */
  readonly waitText: string | undefined;
  /** Called when the overlay is removed although the work is still running. */
  readonly onGivenUp: () => void;
  /** Called when the work takes longer than the overlay may stay. A returned text replaces the usual message. */
  readonly onLate?: (() => string | undefined) | undefined;
}

const claims = new Set<Claim>();
let timers: (() => void)[] = [];

/** Removes the overlay while work still runs, because another user may already be at the sign-in page. */
export function uncoverAll(): void {
  const givenUp = [...claims];
  claims.clear();
  for (const { onGivenUp } of givenUp) onGivenUp();
  showLast();
}

function giveUp(): void {
  // An open dialog means that the work waits for the user's answer, so the time starts again.
  if (isDialogOpen()) {
    showLast();
    return;
  }
  const texts = [...claims].flatMap(({ onLate }) => onLate?.() ?? []);
  uncoverAll();
  void errorAlert(2096, texts[0] ?? message('activitySupportMsg'));
}

/**
 * Shows the overlay for the work that began last, because the user waits for that, and starts its time. Removes the
 * overlay if no work is left.
 */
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
 * Runs work while the overlay covers the pages. Returns undefined if the work fails, after showing the error, or if the
 * work takes longer than the overlay may stay. Such late work continues in the background.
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
