/**
 * Shows the live camera on the whole screen. The user scans one label after another, hears a sound after each scan, and
 * reads the result below the picture.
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
  /** The result of the scan in words. */
  readonly text: string;
  readonly isRefusal?: boolean;
  /** By default, the usual sound for a success or a refusal. */
  readonly sound?: Sound;
  /**
   * True if the camera view closes after this result, because the user should look at the page before the next scan.
   */
  readonly isLast?: boolean;
}

export const soundOf = ({ sound, isRefusal }: CameraAnswer): Sound =>
  sound ?? (isRefusal ? 'audio/beep-invalid.mp3' : 'audio/beep-success.wav');

/** The hints in the view. Each hint can be empty. */
export interface CameraWords {
  /** What the user should scan next, for example "Catalog #". */
  readonly prompt: string;
  /** Why the app does not add the item whose label is in front of the camera. */
  readonly reason: string;
  /** Tells the user how to add another unit of the last item. */
  readonly counted: string;
}

interface CameraScan {
  /** Called after each picture. */
  readonly words: () => CameraWords;
  /**
   * Returns the result if a label was scanned. The next picture is only read after this promise has settled. `now` is a
   * time in milliseconds, from a clock that stands still while a scanned item is being stored.
   */
  readonly onPicture: (picture: Picture, now: number) => Promise<CameraAnswer | undefined>;
}

/**
 * Resolves when the user has closed the view. Rejects if the camera or `onPicture` fails. Only call this after a tap,
 * because browsers do not allow sounds otherwise.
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
  /** The total time in milliseconds that was needed to store the scanned items. */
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
