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
  uncoverAll();
  void errorAlert(2096, message('activitySupportMsg'));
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
export function cover(waitText?: string, onGivenUp = () => {}): () => void {
  const claim: Claim = { waitText, onGivenUp };
  claims.add(claim);
  showLast();
  return () => {
    if (claims.delete(claim)) showLast();
  };
}

/**
 * Runs work that the user waits for. A failure is shown, ends here, and gives nothing. So does work that takes longer than
 * the overlay stays: it goes on, and the user with it. `goOn` lets him do so when he need not wait for the rest.
 */
export function underOverlay<T>(
  work: (goOn: () => void) => Promise<T>,
  waitText?: string,
): Promise<T | undefined> {
  return new Promise((resolve) => {
    const uncover = cover(waitText, () => resolve(undefined));
    const goOn = () => {
      uncover();
      resolve(undefined);
    };
    const run = async () => {
      try {
        resolve(await work(goOn));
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
