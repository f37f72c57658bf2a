/**
 * Plays a sound after each scan, so that users know the result without looking at the screen. The app generates the
 * sounds itself, because sound files could not be loaded without a network.
 */
import { errorAlert } from '../core/dialogs.ts';
import { log } from '../core/log.ts';
import { message } from '../core/messages.ts';
import { device } from './device.ts';

interface Tone {
  /** In hertz. */
  readonly pitch: number;
  /** In seconds. */
  readonly length: number;
}

const invalidSound = 'audio/beep-invalid.mp3';

/** Rising tones mean success, repeated tones a warning, and falling tones an error. */
const sounds = {
  'audio/beep-success.wav': [
    { pitch: 880, length: 0.08 },
    { pitch: 1320, length: 0.12 },
  ],
  'audio/beep-warning.wav': [
    { pitch: 660, length: 0.12 },
    { pitch: 660, length: 0.12 },
  ],
  'audio/beep-expired.wav': [
    { pitch: 660, length: 0.14 },
    { pitch: 440, length: 0.26 },
  ],
  [invalidSound]: [
    { pitch: 330, length: 0.16 },
    { pitch: 330, length: 0.16 },
    { pitch: 220, length: 0.3 },
  ],
} as const satisfies Record<string, readonly Tone[]>;

export type Sound = keyof typeof sounds;

const volume = 0.25;
const pause = 0.05;
let audio: AudioContext | undefined;

async function play(tones: readonly Tone[]): Promise<void> {
  audio ??= new AudioContext();
  await audio.resume();
  let start = audio.currentTime;
  for (const { pitch, length } of tones) {
    const gain = audio.createGain();
    const tone = new OscillatorNode(audio, { frequency: pitch });
    tone.connect(gain).connect(audio.destination);
    // Without fading in and out, the tone would begin and end with a click.
    gain.gain.setValueAtTime(0, start);
    gain.gain.linearRampToValueAtTime(volume, start + 0.01);
    gain.gain.setValueAtTime(volume, start + length - 0.02);
    gain.gain.linearRampToValueAtTime(0, start + length);
    tone.start(start);
    tone.stop(start + length);
    start += length + pause;
  }
}

/** A desktop plays no sounds, so the screen must show the same information. */
export function playBeside(sound: Sound): void {
  if (device.platform !== 'PC') play(sounds[sound]).catch(log);
}

/** Plays a sound on a phone. A desktop shows a message instead if the item is invalid. */
export function playAudioWithValidation(sound: Sound, catalog: string, lotCode: string): void {
  playBeside(sound);
  if (device.platform === 'PC' && sound === invalidSound)
    void errorAlert(2016, message('msgInvalidCatalogLotCodeList', catalog, lotCode));
}
