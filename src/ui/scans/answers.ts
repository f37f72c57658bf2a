/** Shows the result of each scan as a line on the page. The line about a refused scan stays until the user taps it. */
import { html, nothing } from 'lit-html';
import type { EnteredTexts, ScannedItem, ScanOutcome } from '../../bl/scans/scannedItem.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { itemOf } from '../../database/usage/alikeUnits.ts';
import { playAudioWithValidation, playBeside } from '../../platform/sounds.ts';
import { tellOfWork } from '../notices.ts';
import { type Answer, type EnteredItem, entryText, type ScanPlace } from './scanRecord.ts';

export type Written = Extract<ScanOutcome, { readonly result: 'written' }>;

const nameOfItem = ({ catalog, lotCode }: ScannedItem, rfid: string) =>
  `${catalog.toUpperCase() || rfid}${lotCode && `, ${label('lbl_lot_code')} ${lotCode.toUpperCase()}`}`;

const aboutItem = ({ description, isUnknown }: ScannedItem, ifUnknown: string) =>
  description || (isUnknown ? message(ifUnknown) : '');

/** Describes an item without saying whether it was added. */
export const itemText = (item: ScannedItem, rfid = ''): string =>
  `${nameOfItem(item, rfid)}\n${aboutItem(item, 'msgUnknownNumber')}`.trim();

/** Describes an added item. If the same item was added before, the text contains the total, for example "now ×2". */
export function writtenText({ item, total = 1 }: Omit<Written, 'result'>, rfid = ''): string {
  const times = total > 1 ? `, ${message('msgNowCounted', total)}` : '';
  return `${nameOfItem(item, rfid)}${times}\n${aboutItem(item, 'msgUnknownAdded')}`.trim();
}

export const invalidText = ({ catalog, lotCode }: EnteredItem): string =>
  message('msgInvalidCatalogLotCodeList', catalog, lotCode);

const invalidSound = 'audio/beep-invalid.mp3';

export type Answers<Subject> = ReturnType<typeof scanAnswers<Subject>>;

export function scanAnswers<Subject>({ page, subject, nameOf }: ScanPlace<Subject>) {
  const given = () => page().record.scan.answers;
  const waiting = () => page().record.scan.waiting.toReversed();
  const change = (answers: readonly Answer[]) => page().change({ scan: { ...page().record.scan, answers } });
  const isShown = (entered: Subject) => pageFramework.currentPage === page().id && entered === subject();

  /**
   * Adds a line. Removes any line with the same text or item. A line about a scan also removes the line about the last
   * success.
   */
  function add(added: Answer): void {
    const isSame = ({ text, item }: Answer) =>
      text === added.text || (item && added.item && itemOf(item) === itemOf(added.item));
    const isLeft = ({ kind }: Answer) => kind !== 'entered' || added.kind === 'news';
    change([added, ...given().filter((one) => isLeft(one) && !isSame(one))]);
  }

  const withdraw = (text: string) => change(given().filter((one) => one.text !== text));

  /** Returns a function that removes the line. */
  function answer(told: string | NumberedError, kind: Answer['kind'], onRead?: Answer['onRead']): () => void {
    const { text, number } = typeof told === 'string' ? { text: told } : told;
    add({ text, number, kind, onRead });
    return () => withdraw(text);
  }

  /** Returns the message about a refused scan for a user who has left the page. */
  const refusalOf = (entered: Subject, text: string, number?: number) =>
    new NumberedError(number, `${nameOf(entered)}\n${text}`);

  /** If the user has left the page, the refusal is shown on the current page. */
  function refuse(entered: Subject, text: string, number?: number): void {
    playBeside(invalidSound);
    if (isShown(entered)) answer(new NumberedError(number, text), 'refusal');
    else void tellOfWork(refusalOf(entered, text, number), currentSession.select());
  }

  /**
   * Plays the warning sound instead of the refusal sound. After a refusal, users would scan the box again, and it would
   * count twice.
   */
  function callAttention(text: string): void {
    answer(text, 'refusal');
    playBeside('audio/beep-warning.wav');
  }

  function tell(entered: Subject, entry: EnteredTexts, outcome: ScanOutcome): void {
    if (outcome.result === 'written') {
      const { item } = outcome;
      const kind = item.isUnknown ? 'doubtful' : 'entered';
      if (isShown(entered)) add({ text: writtenText(outcome, entry.rfid), kind, item });
    } else if (outcome.result === 'invalid') {
      const { catalog, lotCode } = outcome.item;
      refuse(entered, invalidText(outcome.item));
      // On a desktop, this shows a dialog, because desktops play no sounds.
      if (isShown(entered)) playAudioWithValidation(invalidSound, catalog, lotCode);
    } else {
      for (const { number, text } of outcome.errors) refuse(entered, `${entryText(entry)}\n${text}`, number);
    }
  }

  function dismiss(seen: Answer): void {
    change(given().filter((one) => one !== seen));
    seen.onRead?.();
  }

  const line = (one: Answer) =>
    one.kind === 'entered'
      ? html`<div class="answer">${one.text}</div>`
      : html`<button class="answer ${one.kind}" type="button" @click=${() => dismiss(one)}>${one.text}${one.number ? html` <small>${one.number}</small>` : nothing}</button>`;

  return {
    isShown,
    answer,
    refuse,
    callAttention,
    refusalOf,
    tell,
    withdraw,

    /** Removes the lines about items that no longer exist. */
    async forgetUnless(isThere: (item: EnteredItem) => boolean | Promise<boolean>): Promise<void> {
      for (const one of given()) {
        if (one.item && !(await isThere(one.item))) change(given().filter((other) => other !== one));
      }
    },

    answers: () => html`<div class="answers" role="status">
      ${waiting().map((name) => html`<div class="answer waiting">${message('msgScanWaits', name)}</div>`)}
      ${given().map(line)}
    </div>`,
  };
}
