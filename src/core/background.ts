/**
 * The overlay that covers the pages while the app waits for the database or the server. Each piece of work holds a
 * claim of its own, and the overlay goes with the last one. After ten seconds it asks for patience. After a minute it
 * goes away and says so, since a covered screen would lock the user out for good; the work itself goes on.
 */
import { afterAwake } from './awakeTime.ts';
import { errorAlert, isDialogOpen, showError } from './dialogs.ts';
import { message } from './messages.ts';
import { drawLoadingOverlay } from './overlays.ts';

/** Without news for so long the user is asked for patience. */
export const patienceAfter = 10_000;
const giveUpAfter = 60_000;

interface Claim {
  /** What is awaited while a case is being saved; other work has no words. */
  readonly waitText: string | undefined;
  /** Called when nobody waits for the work any more. */
  readonly onGivenUp: () => void;
  /** Called when it takes longer than the overlay stays. What it gives is told in the place of the usual words. */
  readonly onLate?: (() => string | undefined) | undefined;
}

const claims = new Set<Claim>();
let timers: (() => void)[] = [];

/** Nobody waits any more: another user may be at the sign-in page by now. */
export function uncoverAll(): void {
  const givenUp = [...claims];
  claims.clear();
  for (const { onGivenUp } of givenUp) onGivenUp();
  showLast();
}

function giveUp(): void {
  // Nothing runs while the user thinks about a question.
  if (isDialogOpen()) {
    showLast();
    return;
  }
  const texts = [...claims].flatMap(({ onLate }) => onLate?.() ?? []);
  uncoverAll();
  void errorAlert(2096, texts[0] ?? message('activitySupportMsg'));
}

/** The work that began last is what the user waits for; its time runs. */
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

/** Covers the pages until the operation that it gives is called. With a text, a case is being saved. */
export function cover(waitText?: string, onGivenUp = () => {}, onLate?: Claim['onLate']): () => void {
  const claim: Claim = { waitText, onGivenUp, onLate };
  claims.add(claim);
  showLast();
  return () => {
    if (claims.delete(claim)) showLast();
  };
}

/**
 * Runs work that the user waits for. A failure is shown, ends here, and gives nothing. So does work that takes longer than
 * the overlay stays: it goes on, and the user with it.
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
