/** Asks the user before everything on the device is deleted. */
import { resetRestart } from '../../bl/session/resetRestart.ts';
import { underOverlay } from '../../core/background.ts';
import { confirmDestruction } from '../../core/dialogs.ts';
import { message } from '../../core/messages.ts';
import { within } from '../../core/timeLimit.ts';
import { hasUnsentWork } from '../../database/renewTables.ts';

/** Milliseconds to wait until the database says whether there is unsent work. */
const patience = 2000;

/** The question contains a warning if any user of the device has unsent work. */
async function question(): Promise<string> {
  // If the database cannot be read, ask without the warning, because the user may need the reset to repair the app.
  const isUnsent = await within(patience, hasUnsentWork()).catch(() => false);
  const texts = ['msgResetDataThenReboot', ...(isUnsent ? ['msgResetUnsentWork'] : [])];
  return texts.map((key) => message(key)).join('\n\n');
}

export async function askToResetRestart(): Promise<void> {
  if (await confirmDestruction(2000, await question())) await underOverlay(resetRestart);
}
