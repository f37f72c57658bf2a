/** The question before everything on the device is deleted, for the pages that offer it. */
import { resetRestart } from '../../bl/session/resetRestart.ts';
import { underOverlay } from '../../core/background.ts';
import { confirmDestruction } from '../../core/dialogs.ts';
import { message } from '../../core/messages.ts';

export async function askToResetRestart(): Promise<void> {
  if (await confirmDestruction(2000, message('msgResetDataThenReboot'))) await underOverlay(resetRestart);
}
