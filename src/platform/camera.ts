/** Shows the live picture of the phone's camera. The camera is switched off while the app is hidden. */
import { isHidden } from '../core/awakeTime.ts';
import { message } from '../core/messages.ts';
import { NumberedError } from '../core/NumberedError.ts';

/** Requests a large picture, because the bars of long barcodes are very thin. */
const wanted = {
  video: { facingMode: 'environment', width: { ideal: 1920 }, height: { ideal: 1080 } },
};

const howToAllow =
  'The camera is not allowed. Allow it for this app in the settings of your phone or browser, then tap the camera icon again.';

/**
 * Returns an error for the user if the camera is forbidden or missing. Returns undefined for other errors, because
 * starting the camera again can help.
 */
function lastingFailure(error: unknown): NumberedError | undefined {
  const { name } = error as Error;
  if (name === 'NotAllowedError') return new NumberedError(undefined, howToAllow, { cause: error });
  const isMissing = name === 'NotFoundError' || !('mediaDevices' in navigator);
  return isMissing ? new NumberedError(1042, message('msgCameraNotSupported'), { cause: error }) : undefined;
}

/** Resolves when the app is hidden or shown again, or when `ended` is aborted. */
function change(ended: AbortSignal): Promise<unknown> {
  return new Promise((resolve) => {
    document.addEventListener('visibilitychange', resolve, { once: true });
    ended.addEventListener('abort', resolve, { once: true });
  });
}

/** Shows the picture and calls `onFrame` until `ended` is aborted or the app is hidden. Rejects if the camera fails. */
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
      // The camera is switched off at once, not after the last frame has been processed.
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
 * Shows the camera's picture, and calls `onFrame` with a new frame each time the last frame has been processed. Pauses
 * while the app is hidden. Rejects if the camera is missing or forbidden, or fails three times in a row.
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
