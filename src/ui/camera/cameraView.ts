/**
 * The camera over the whole screen. It reads one barcode after the other and stays open from scan to scan; what became
 * of each is heard, and stands below the picture.
 */
import './cameraView.css';
import { html, render } from 'lit-html';
import { showDialog } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { openReader } from '../../external/reader/reader.ts';
import { createSightings } from '../../external/reader/sightings.ts';
import { film } from '../../platform/camera.ts';
import { keepAwake } from '../../platform/keepAwake.ts';
import { playBeside, type Sound } from '../../platform/sounds.ts';
import { reportUse } from '../../platform/userInput.ts';
import { createHint } from './hint.ts';

export interface CameraAnswer {
  /** What became of the code, in words. */
  readonly text: string;
  readonly isRefusal?: boolean;
  /** Where it is neither that of success nor that of a refusal. */
  readonly sound?: Sound;
  /** The other half is awaited now. Nothing is said of this one yet. */
  readonly isHalf?: boolean;
  /** Closes the view, for what the user should look at before the next code. */
  readonly isLast?: boolean;
}

export const soundOf = ({ sound, isRefusal }: CameraAnswer): Sound =>
  sound ?? (isRefusal ? 'audio/beep-invalid.mp3' : 'audio/beep-success.wav');

/** Why a code is not taken now, for a user who would wait in vain. */
export interface PassedOver {
  readonly reason: string;
}

/** What else is in sight. */
export interface Sight {
  readonly taken: readonly string[];
  readonly others: readonly string[];
}

interface CameraScan {
  /** What is awaited now. Asked again after each code. */
  readonly prompt: () => string;
  /**
   * Takes one code. Gives a reason, or nothing, for one that is passed over now: it is offered again as long as it is in
   * sight. No other code is read until this has settled. A failure closes the view.
   */
  readonly onCode: (text: string, sight: Sight) => Promise<CameraAnswer | PassedOver | undefined>;
}

/**
 * Opened by a tap, which lets the app make sounds. Resolves once the user has closed the view and the camera is off;
 * rejects with the failure that has closed it, of the camera or of `onCode`.
 */
export async function openCameraView({ prompt, onCode }: CameraScan): Promise<void> {
  const dialog = document.createElement('dialog');
  dialog.setAttribute('aria-labelledby', 'cameraPrompt');
  let answers: readonly CameraAnswer[] = [];
  let reason = '';
  const draw = () =>
    render(
      html`<video muted playsinline></video>
        <div class="reason" role="status">${reason && html`<p>${reason}</p>`}</div>
        <p id="cameraPrompt">${prompt()}</p>
        <div class="answers" role="status">
          ${answers.map(({ text, isRefusal }) => html`<div class="answer ${isRefusal ? 'refusal' : ''}">${text}</div>`)}
        </div>
        <form method="dialog"><button id="btnCameraClose" class="secondary">${label('txt_close')}</button></form>`,
      dialog,
    );
  draw();

  const closed = new AbortController();
  let failure: unknown;
  const fail = (error: unknown) => {
    if (!closed.signal.aborted) failure = error;
    closed.abort();
    dialog.close();
  };
  const sightings = createSightings();
  const hint = createHint();
  const reader = openReader();

  /** Gives the reason if it passes over the code for one. */
  async function take(text: string): Promise<string | undefined> {
    const others = sightings.others().filter((other) => other !== text);
    const answer = await onCode(text, { taken: sightings.taken(), others });
    if (!answer || 'reason' in answer) return answer?.reason;
    sightings.take(text);
    hint.clear();
    reason = '';
    reportUse();
    if (!answer.isHalf) {
      playBeside(soundOf(answer));
      answers = [answer, ...answers];
    }
    draw();
    if (answer.isLast) {
      closed.abort();
      dialog.close();
    }
    return undefined;
  }

  async function onFrame(frame: ImageBitmap): Promise<void> {
    const texts = await reader.readFrame(frame);
    const reasons: string[] = [];
    for (const text of sightings.see(texts, performance.now())) {
      if (!closed.signal.aborted) reasons.push((await take(text).catch(fail)) ?? '');
    }
    const next = hint.see(reasons.filter(Boolean), performance.now());
    if (next === reason) return;
    reason = next;
    draw();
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
