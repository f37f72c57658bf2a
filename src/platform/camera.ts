/** The live picture of the phone's camera. It is off whenever nobody can see it. */
import { isHidden } from '../core/awakeTime.ts';
import { message } from '../core/messages.ts';
import { NumberedError } from '../core/NumberedError.ts';

/** The one at the back, where there is one. A smaller picture does not show the bars of long barcodes. */
const wanted = {
  video: { facingMode: 'environment', width: { ideal: 1920 }, height: { ideal: 1080 } },
};

const howToAllow =
  'The camera is not allowed. Allow it for this app in the settings of your phone or browser, then tap the camera icon again.';

/** Neither gets better by trying again. */
function lastingFailure(error: unknown): NumberedError | undefined {
  const { name } = error as Error;
  if (name === 'NotAllowedError') return new NumberedError(undefined, howToAllow, { cause: error });
  const isMissing = name === 'NotFoundError' || !('mediaDevices' in navigator);
  return isMissing ? new NumberedError(1042, message('msgCameraNotSupported'), { cause: error }) : undefined;
}

/** Resolves with the next change between foreground and background, or with the end of the film. */
function change(ended: AbortSignal): Promise<unknown> {
  return new Promise((resolve) => {
    document.addEventListener('visibilitychange', resolve, { once: true });
    ended.addEventListener('abort', resolve, { once: true });
  });
}

/** Until the film ends or the app is hidden. Rejects when the camera fails. */
async function filmOnce(
  video: HTMLVideoElement,
  ended: AbortSignal,
  onFrame: (frame: ImageBitmap) => Promise<void>,
): Promise<void> {
  const stream = await navigator.mediaDevices.getUserMedia(wanted);
  const [track] = stream.getVideoTracks();
  try {
    let isOver = ended.aborted || isHidden();
    const over = change(ended).then(() => {
      isOver = true;
      // Not only once the last frame has been worked off.
      track?.stop();
    });
    const lost = new Promise<never>((_, reject) => {
      track?.addEventListener('ended', () => reject(new Error('The camera was taken away.')));
    });
    video.srcObject = stream;
    if (!isOver) await Promise.race([video.play(), over, lost]);
    while (!isOver) {
      const next = new Promise((resolve) => video.requestVideoFrameCallback(resolve));
      await Promise.race([next, over, lost]);
      if (!isOver) await onFrame(await createImageBitmap(video));
    }
  } finally {
    track?.stop();
    video.srcObject = null;
  }
}

/**
 * Shows what the camera sees, and hands over frame after frame, as fast as they are worked off. It pauses while the
 * app is in the background. Rejects when there is no camera, when it is refused, or fails three times in a row.
 */
export async function film(
  video: HTMLVideoElement,
  ended: AbortSignal,
  onFrame: (frame: ImageBitmap) => Promise<void>,
): Promise<void> {
  let failures = 0;
  while (!ended.aborted) {
    if (isHidden()) {
      await change(ended);
      continue;
    }
    try {
      await filmOnce(video, ended, async (frame) => {
        await onFrame(frame);
        failures = 0;
      });
    } catch (error) {
      failures++;
      const lasting = lastingFailure(error);
      if (lasting || failures === 3) throw lasting ?? error;
    }
  }
}
