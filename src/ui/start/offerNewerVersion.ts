/** Asks the user whether the app may change to the newer version that is stored on the device. */
import { hasNewerVersion, type OutdatedVersion, takeNewerVersion } from '../../bl/session/newerVersion.ts';
import { underOverlay } from '../../core/background.ts';
import { ask, showError } from '../../core/dialogs.ts';
import { withText } from '../../core/failures.ts';
import { label } from '../../core/labels.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { fetchNewestVersion } from '../../platform/versions.ts';

export async function offerNewerVersion(refusal?: OutdatedVersion): Promise<void> {
  const ready = message('msgNewVersionReady');
  const text = refusal ? withText(refusal, ready).text : ready;
  const buttons = [label('lbl_now'), label('lbl_later')];
  if ((await ask({ text, id: refusal?.number?.toString(), buttons })) === 0)
    await underOverlay(takeNewerVersion);
}

/**
 * Offers the newer version that the server requires. If this version is not stored on the device yet, starts to
 * download it and tells the user.
 */
export async function replaceOutdated(refusal: OutdatedVersion): Promise<void> {
  if (await hasNewerVersion()) return offerNewerVersion(refusal);
  fetchNewestVersion().catch(log);
  await showError(withText(refusal, message('msgNewVersionIsFetched', label('btnSignIn'))));
}
