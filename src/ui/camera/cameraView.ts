/**
 * The camera over the whole screen. It stays open from one label to the next; what became of each is heard, and stands
 * below the picture.
 */
import './cameraView.css';
import { html, render } from 'lit-html';
import { showDialog } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { openReader, type Picture } from '../../external/reader/reader.ts';
import { film } from '../../platform/camera.ts';
import { keepAwake } from '../../platform/keepAwake.ts';
import { playBeside, type Sound } from '../../platform/sounds.ts';
import { reportUse } from '../../platform/userInput.ts';

export interface CameraAnswer {
  /** What became of the code, in words. */
  readonly text: string;
  readonly isRefusal?: boolean;
  /** Where it is neither that of success nor that of a refusal. */
  readonly sound?: Sound;
  /** Closes the view, for what the user should look at before the next code. */
  readonly isLast?: boolean;
}

export const soundOf = ({ sound, isRefusal }: CameraAnswer): Sound =>
  sound ?? (isRefusal ? 'audio/beep-invalid.mp3' : 'audio/beep-success.wav');

/** What the view says besides its answers. Empty where there is nothing to say. */
export interface CameraWords {
  /** What is awaited. */
  readonly prompt: string;
  /** Why nothing is taken, if the user would wait in vain. */
  readonly reason: string;
  /** What has been taken, as long as that does not count again. */
  readonly counted: string;
}

interface CameraScan {
  /** Asked again after each picture. */
  readonly words: () => CameraWords;
  /**
   * Gives what became of a label. No other picture is read until this has settled, and the clock stands still for as long.
   * A failure closes the view.
   */
  readonly onPicture: (picture: Picture, now: number) => Promise<CameraAnswer | undefined>;
}

/**
 * Opened by a tap, which lets the app make sounds. Resolves once the user has closed the view and the camera is off;
 * rejects with the failure that has closed it, of the camera or of `onPicture`.
 */
export async function openCameraView({ words, onPicture }: CameraScan): Promise<void> {
  const dialog = document.createElement('dialog');
  dialog.setAttribute('aria-labelledby', 'cameraPrompt');
  let answers: readonly CameraAnswer[] = [];
  const draw = () => {
    const { prompt, reason, counted } = words();
    const [last, ...others] = answers.map(
      ({ text, isRefusal }) => html`<div class="answer ${isRefusal ? 'refusal' : ''}">${text}</div>`,
    );
    render(
      html`<div class="picture"><video muted playsinline></video></div>
        <div class="reason" role="status">${reason && html`<p>${reason}</p>`}</div>
        <p id="cameraPrompt">${prompt}</p>
        <div class="answers" role="status">
          ${last}
          <p class="takeAway">${answers[0]?.isRefusal ? '' : counted}</p>
          ${others}
        </div>
        <form method="dialog"><button id="btnCameraClose" class="secondary">${label('txt_close')}</button></form>`,
      dialog,
    );
  };
  draw();

  const closed = new AbortController();
  let failure: unknown;
  /** So long labels have been worked off. */
  let away = 0;
  const fail = (error: unknown) => {
    if (!closed.signal.aborted) failure = error;
    closed.abort();
    dialog.close();
  };
  const reader = openReader();

  async function onFrame(frame: ImageBitmap): Promise<void> {
    const picture = await reader.readFrame(frame);
    if (closed.signal.aborted) return;
    const begun = performance.now();
    const answer = await onPicture(picture, begun - away).catch(fail);
    if (answer) {
      away += performance.now() - begun;
      reportUse();
      playBeside(soundOf(answer));
      answers = [answer, ...answers];
    }
    draw();
    if (!answer?.isLast) return;
    closed.abort();
    dialog.close();
  }

  const sleep = keepAwake();
  const shown = showDialog(dialog, 'camera').then(() => closed.abort());
  const video = dialog.querySelector('video') as HTMLVideoElement;
  await film(video, closed.signal, onFrame).catch(fail);
  await shown;
  reader.close();
  sleep();
  if (failure) throw failure;
}
