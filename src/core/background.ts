/**
 * The overlay that covers the pages while the app waits for the database or the server. After ten seconds it asks
 * for patience. After a minute it goes away and says so, since a covered screen would lock the user out for good;
 * the work itself goes on.
 */
import { errorAlert, tryCatch } from './dialogs.ts';
import { message } from './messages.ts';
import { drawCaseSaveOverlay, drawMainOverlay } from './overlays.ts';

/** Without news for so long the user is asked for patience. */
export const patienceAfter = 10_000;
const giveUpAfter = 60_000;

let mainShown = false;
let caseWaitText = '';
let timers: ReturnType<typeof setTimeout>[] = [];

function stopTimers(): void {
  timers.forEach(clearTimeout);
  timers = [];
}

/** The two overlays share their timers: the one shown last counts. */
function startTimers(showDelayText: () => void): void {
  stopTimers();
  timers = [
    setTimeout(showDelayText, patienceAfter),
    setTimeout(() => {
      background.hide();
      void errorAlert(2096, message('activitySupportMsg'));
    }, giveUpAfter),
  ];
}

function showMain(): void {
  mainShown = true;
  drawMainOverlay({ shown: true, delayed: false });
  startTimers(() => drawMainOverlay({ shown: true, delayed: true }));
}

function hideCaseOverlay(): void {
  drawCaseSaveOverlay({ shown: false, delayed: false }, '');
}

export const background = {
  show: showMain,

  /** The overlay of a case that is being saved, with a line that says what is awaited. */
  showCase(waitText = ''): void {
    caseWaitText = waitText;
    drawCaseSaveOverlay({ shown: true, delayed: false }, waitText);
    startTimers(() => drawCaseSaveOverlay({ shown: true, delayed: true }, caseWaitText));
  },

  /** Hides both overlays. */
  hide(): void {
    stopTimers();
    mainShown = false;
    drawMainOverlay({ shown: false, delayed: false });
    hideCaseOverlay();
  },

  /** Leaves the main overlay as it is; its time starts anew. */
  hideCase(): void {
    stopTimers();
    hideCaseOverlay();
    if (mainShown) showMain();
  },
};

/** Runs work that the user waits for. A failure is shown, and ends here. */
export async function underOverlay(work: () => Promise<void>): Promise<void> {
  background.show();
  await tryCatch({ init: work, complete: background.hide });
}
