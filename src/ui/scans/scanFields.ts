/**
 * The fields for a hand scanner, which types the text of a barcode and presses Enter. Enter empties the field at once,
 * so that the user can scan the next barcode.
 */
import './scans.css';
import { html, type TemplateResult } from 'lit-html';
import { inTurn } from '../../bl/inTurn.ts';
import { type EnteredTexts, isWholeItem, noTexts, type ScanOutcome } from '../../bl/scans/scannedItem.ts';
import { tryCatch } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { toastMsg } from '../../core/toastMsg.ts';
import { isBarcode, namesItem, readScan } from '../../external/barcodes.ts';
import { playBeside } from '../../platform/sounds.ts';
import { textField } from '../fields.ts';
import { endsScan, isScanCut, separateScan } from '../typingSpeed.ts';
import { invalidText, scanAnswers, writtenText } from './answers.ts';
import { scanPairs } from './scanPairs.ts';
import {
  emptyFields,
  entryText,
  isTyped,
  itemFields,
  type ScanPlace,
  type ScanRecord,
} from './scanRecord.ts';
import { isMeant } from './typedEntry.ts';

type Field = 'catalog' | 'lot' | 'rfid';

type Submit<Subject> = (subject: Subject, entry: EnteredTexts) => Promise<ScanOutcome>;

interface Description<Subject> extends ScanPlace<Subject> {
  /** A page without RFID tags has no `rfid` field. */
  readonly fieldIds: Readonly<Partial<Record<Field, string>>>;
  /** Stores entries in the order of the calls. */
  readonly submit: Submit<Subject>;
}

export function scanFields<Subject>(description: Description<Subject>) {
  const { fieldIds, page, subject, settings, submit: store } = description;
  const answers = scanAnswers(description);
  const { isShown } = answers;
  const pairs = scanPairs(answers, description);
  const turns = inTurn();
  const namings = inTurn();
  const state = () => page().record.scan;
  const change = (values: Partial<ScanRecord>) => page().change({ scan: { ...state(), ...values } });
  /** Returns the lot field if the catalog field shows a number that waits for its lot. */
  const nextField = () => {
    const { texts, written, isRefused } = state();
    return texts.catalog && texts.catalog === written.catalog && !isRefused ? 'lot' : 'catalog';
  };
  const focus = (name: Field = nextField(), options?: FocusOptions) =>
    document.getElementById(fieldIds[name] ?? '')?.focus(options);

  /** Writes a refused entry back into the fields for correction, unless the next scan has begun. */
  function tell(entered: Subject, entry: EnteredTexts, outcome: ScanOutcome): void {
    const left = outcome.result === 'refused' && isShown(entered) && outcome.left;
    const isFree = !pairs.waiting() && !isTyped(state());
    if (left && isFree) change({ texts: left, written: left, isRefused: true });
    answers.tell(entered, entry, outcome);
  }

  /** Stores the entry while the user already scans the next barcode. */
  const enter = (entered: Subject, entry: EnteredTexts) =>
    void tryCatch(async () => tell(entered, entry, await store(entered, entry)));

  /**
   * Shows a number that waits for its lot, or a lot that waits for its number. Fields with typed texts are not changed.
   */
  function showFirst(entered: Subject, next?: Field): void {
    if (!isShown(entered)) return;
    const { texts, written } = state();
    const shown = { catalog: '', lot: '', ...pairs.waiting() };
    const free = itemFields.filter((field) => texts[field] === written[field]);
    const news = Object.fromEntries(free.map((field) => [field, shown[field]]));
    change({ texts: { ...texts, ...news }, written: { ...written, ...news }, isRefused: false });
    if (free.length === 2) focus(next);
  }

  /**
   * Called before the first character is typed. Removes a text that the page itself has written into the field, because
   * the new text would be appended.
   */
  function beginText(field: Field): void {
    const { texts, written } = state();
    if (!written[field] || texts[field] !== written[field]) return;
    change({ texts: { ...texts, [field]: '' }, written: { ...written, [field]: '' } });
  }

  /** Shows that a scan waits until the user has answered a question. Resolves when the line is visible. */
  const showWaiting = (text: string) =>
    namings.add(async () => {
      const name = await pairs.nameScan(text);
      change({ waiting: [...state().waiting, name] });
    });

  /** Processes a scan after all earlier scans. Empties the fields at once, so that the next scan can begin. */
  async function workOff(entered: Subject, field: Field, text: string): Promise<void> {
    const before = state();
    const { texts, written } = before;
    const typedIn = (place: Field) =>
      place !== field && texts[place] !== written[place] ? texts[place] : '';
    const rfid = typedIn('rfid');
    const isNumber = field === 'catalog' || namesItem(text, settings());
    const isWaiting = pairs.isAsking();
    const catalog = isNumber && !isWaiting && !isWholeItem(text, settings()) ? text : '';
    change({ texts: { catalog, lot: '', rfid }, written: { ...noTexts, catalog }, isRefused: false });
    if (field !== 'rfid' || catalog) focus();
    const naming = isWaiting && showWaiting(text);
    // This scan waits for the user's answer to a question. Do not play the refusal sound, because the user would then
    // scan the item again.
    if (isWaiting) playBeside('audio/beep-warning.wav');
    await turns.add(async () => {
      await naming;
      if (isWaiting) change({ waiting: state().waiting.slice(1) });
      const scan = await pairs.read(entered, text);
      if (field === 'rfid' && scan.kind === 'text') {
        enter(entered, pairs.takeEntry(before));
        return showFirst(entered, 'rfid');
      }
      pairs.dropRemoved(before);
      const typed = itemFields.map(typedIn).filter(Boolean);
      const scans = [...(await Promise.all(typed.map((one) => pairs.read(entered, one)))), scan];
      for (const one of scans) {
        const item = await pairs.add(entered, one);
        if (!item) continue;
        if (rfid && isShown(entered)) change({ texts: { ...state().texts, rfid: '' } });
        enter(entered, { ...item, rfid });
      }
      showFirst(entered);
    });
  }

  /**
   * Removes a text that the user has typed into the field, but not added before the scan. Otherwise, the typed text and
   * the scan would become one wrong lot.
   */
  function dropTyped(field: Field): void {
    const { texts } = state();
    const { typed, scan } = separateScan(texts[field]);
    if (typed.trim() === '') return;
    change({ texts: { ...texts, [field]: scan } });
    answers.callAttention(message('msgTypedReplaced', typed));
  }

  async function onEnter(field: Field): Promise<void> {
    const entered = subject();
    if (entered === undefined) return;
    const { texts, written, isRefused } = state();
    const text = texts[field];
    if (text.trim() === '') return;
    if (field === 'catalog' && text === written.catalog) return focus('lot');
    if (readScan(text, settings()).kind === 'other') {
      // The barcode contains neither a number nor a lot, but for example only a date. A number that was scanned before
      // still waits for its lot, unless the user has removed this number from the field.
      change({ texts: { ...texts, [field]: '' } });
      playBeside('audio/beep-invalid.mp3');
      return turns.add(async () => showFirst(entered));
    }
    const isMended = field === 'lot' && isRefused && texts.catalog !== '';
    await (isMended && !isBarcode(text, settings()) ? submit() : workOff(entered, field, text));
  }

  /** Adds what the fields contain, even if the item has no lot. */
  async function submit(): Promise<void> {
    const entered = subject();
    const before = state();
    const { texts } = before;
    if (entered === undefined || Object.values(texts).every((text) => text.trim() === '')) return focus();
    if (isBarcode(texts.rfid, settings())) return onEnter('rfid');
    if (namesItem(texts.lot, settings())) return onEnter('lot');
    if (readScan(texts.catalog, settings()).kind === 'unreadable') return onEnter('catalog');
    change(emptyFields);
    focus();
    await turns.add(async () => {
      enter(entered, pairs.takeEntry(before));
      showFirst(entered);
    });
  }

  /** After the user has left the page, adds what was typed or scanned last. */
  async function enterLast(entered: Subject, before: ScanRecord, submitLast: Submit<Subject>): Promise<void> {
    const isCut = isScanCut();
    const entry = await turns.add(() => pairs.end(entered, before));
    if (!entryText(entry)) return;
    const { catalog, lot, rfid } = entry;
    const isWhole = lot !== '' || isWholeItem(catalog, settings());
    // A lot without its last characters would be a wrong lot.
    if (!rfid && (!isWhole || (await isCut))) return pairs.refuseAlone(entered, entry);
    if (!(await isMeant(entered, entry, answers, description))) return;
    const outcome = await submitLast(entered, entry);
    if (outcome.result === 'written') toastMsg.showMsg(writtenText(outcome, rfid));
    else tell(entered, entry, outcome);
  }

  return {
    ...answers,
    focus,

    /** Does nothing during a scan, because the scanner's Enter adds the item. */
    async submit(): Promise<void> {
      if (!(await isScanCut())) await submit();
    },

    /**
     * Called for each item that the camera has scanned. Empties a field that still contains the item's number or lot
     * from an earlier scan. Also shows the result on the page, because the result in the camera view disappears when the
     * user closes the camera.
     */
    async ofCamera(entered: Subject, storing: Promise<ScanOutcome>): Promise<ScanOutcome> {
      const outcome = await storing;
      if (outcome.result === 'invalid') answers.answer(invalidText(outcome.item), 'refusal');
      if (outcome.result !== 'written') return outcome;
      if (outcome.item.catalog) answers.tell(entered, noTexts, outcome);
      for (const text of [outcome.item.catalog, outcome.item.lotCode]) pairs.drop(text);
      showFirst(entered);
      return outcome;
    },

    field(name: Field, labelKey: string): TemplateResult {
      const { texts } = state();
      const takesNext = name === nextField();
      const onKey = (event: KeyboardEvent) => {
        if (!endsScan(event)) return;
        // The browser would move the focus to the next field.
        if (event.key === 'Tab') event.preventDefault();
        dropTyped(name);
        void tryCatch(() => onEnter(name));
      };
      // Do not draw the page again, because nothing else on the page depends on this text.
      const onType = (text: string) =>
        Object.assign(page().record, { scan: { ...state(), texts: { ...state().texts, [name]: text } } });
      return html`<label for=${fieldIds[name]}>${label(labelKey)}</label>
        <input id=${fieldIds[name]} type="text" autocapitalize="off" autocorrect="off"
          spellcheck="false" enterkeyhint="next" placeholder=" " data-takes-scans=${takesNext ? 'always' : 'focused'}
          @textbegin=${() => beginText(name)} @keydown=${onKey} ${textField({ value: texts[name], onType })} />`;
    },

    /**
     * Empties the fields when the user leaves the page. Adds a complete barcode, and asks whether to add a typed item.
     * Pass `submitLast` if `submit` reads values that the page then resets, such as the quantity. Resolves when the
     * item is stored or refused.
     */
    async leave(submitLast = store): Promise<void> {
      const entered = subject();
      const before = state();
      // Remove the line about the last added unit, because the user may delete this unit on the next page.
      change({ ...emptyFields, answers: before.answers.filter(({ kind }) => kind !== 'entered') });
      if (entered !== undefined) await tryCatch(() => enterLast(entered, before, submitLast));
    },
  };
}
