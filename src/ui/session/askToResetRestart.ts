/** The question before everything on the device is deleted, for the pages that offer it. */
import { resetRestart } from '../../bl/session/resetRestart.ts';
import { underOverlay } from '../../core/background.ts';
import { confirmDestruction } from '../../core/dialogs.ts';
import { message } from '../../core/messages.ts';
import { within } from '../../core/timeLimit.ts';
import { hasUnsentWork } from '../../database/renewTables.ts';

/** Milliseconds. */
const patience = 2000;

/** Used items and counts that nobody has sent are gone then for good, perhaps those of a colleague. */
async function question(): Promise<string> {
  // A database that cannot be read, or hangs, is a reason to begin anew.
  const isUnsent = await within(patience, hasUnsentWork()).catch(() => false);
  const texts = ['msgResetDataThenReboot', ...(isUnsent ? ['msgResetUnsentWork'] : [])];
  return texts.map((key) => message(key)).join('\n\n');
}

export async function askToResetRestart(): Promise<void> {
  if (await confirmDestruction(2000, await question())) await underOverlay(resetRestart);
}
