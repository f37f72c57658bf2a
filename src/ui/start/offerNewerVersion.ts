/** Asks at the start of the app whether it may change to the version that waits on the device. */
import { takeNewerVersion } from '../../bl/session/newerVersion.ts';
import { underOverlay } from '../../core/background.ts';
import { ask } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';

export async function offerNewerVersion(): Promise<void> {
  const buttons = [label('lbl_now'), label('lbl_later')];
  if ((await ask({ text: message('msgNewVersionReady'), buttons })) === 0)
    await underOverlay(takeNewerVersion);
}
