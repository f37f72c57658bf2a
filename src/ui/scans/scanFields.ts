/**
 * The fields into which a hand scanner types one item after another. The text goes with its Enter, so that the next scan
 * can follow at once.
 */
import './scans.css';
import { html, type TemplateResult } from 'lit-html';
import { inTurn } from '../../bl/inTurn.ts';
import {
  type EnteredTexts,
  findInCatalog,
  identify,
  isWholeItem,
  readOne,
  type ScannedItem,
  type ScanOutcome,
} from '../../bl/scans/scannedItem.ts';
import { scannerOptions } from '../../bl/scans/scannerOptions.ts';
import {
  type Implant,
  nothingYet,
  type Scan,
  type Scanned,
  type Step,
  take,
} from '../../bl/scans/scanOrder.ts';
import { ask, tryCatch } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { toastMsg } from '../../core/toastMsg.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import {
  isBarcode,
  namesItem,
  readScan,
  type ScanSettings,
  withoutSeparators,
} from '../../external/barcodes.ts';
import { playAudioWithValidation, playBeside } from '../../platform/sounds.ts';
import { textField } from '../fields.ts';
import { tellOfWork } from '../notices.ts';
import { type Answer, answerLines, writtenText } from './answers.ts';
import { emptyFields, isTyped, noTexts, type ScanRecord } from './scanRecord.ts';

type Field = 'catalog' | 'lot' | 'rfid';

const invalidText = ({ catalog, lotCode }: Pick<ScannedItem, 'catalog' | 'lotCode'>) =>
  message('msgInvalidCatalogLotCodeList', catalog, lotCode);

const entryText = ({ catalog, lot, rfid }: EnteredTexts) =>
  withoutSeparators([catalog, lot, rfid].filter(Boolean).join(', '));

const itemFields = ['catalog', 'lot'] as const;
const fieldOf = ({ kind }: Scan): 'catalog' | 'lot' => (kind === 'lot' ? 'lot' : 'catalog');

/** The one text is for a lot, the other for a number. */
const say = (ofLot: string, ofNumber: string) => (scan: Scan) =>
  message(scan.kind === 'lot' ? ofLot : ofNumber, scan.name);
const earlyText = say('msgLotIsEarly', 'msgItemIsEarly');
const aloneText = say('msgLotWithoutItem', 'msgItemWithoutLot');
const twiceText = say('msgItemScannedTwice', 'msgItemScannedTwice');

const invalidSound = 'audio/beep-invalid.mp3';

type Submit<Subject> = (subject: Subject, entry: EnteredTexts) => Promise<ScanOutcome>;

interface Description<Subject> {
  /** A page that takes no tags has two fields. */
  readonly fieldIds: Readonly<Partial<Record<Field, string>>>;
  /** The page's own record holds what the fields do. */
  readonly page: () => {
    readonly id: string;
    readonly record: { readonly scan: ScanRecord };
    change(values: { readonly scan: ScanRecord }): void;
  };
  /** For what is scanned. */
  readonly subject: () => Subject | undefined;
  /** For whoever has gone on before he is told that an item was refused. */
  readonly nameOf: (subject: Subject) => string;
  readonly settings: () => ScanSettings;
  /** The number of the message about a GTIN that the catalog lacks, where it is not that of usage. */
  readonly unknownItem?: number;
  /** Entries are stored in the order in which they are handed over. */
  readonly submit: Submit<Subject>;
}

interface ScanFields<Subject> {
  field(name: Field, labelKey: string): TemplateResult;
  answers(): TemplateResult;
  /** Adds a line to them, for what came another way. */
  answer(told: string | NumberedError, kind: Answer['kind'], onRead?: Answer['onRead']): void;
  /** Takes a line away again. */
  withdraw(text: string): void;
  focus(name?: Field, options?: FocusOptions): void;
  /** What the fields hold, as it was typed: an item without a lot too. */
  submit(): Promise<void>;
  /**
   * Empties the fields. A whole barcode in them is entered, and of what was typed the user is asked. What cannot be entered
   * is named. `store` takes the place of `submit`, which may go by a page that has gone.
   */
  leave(store?: Submit<Subject>): void;
}

export function scanFields<Subject>(description: Description<Subject>): ScanFields<Subject> {
  const { fieldIds, page, subject, nameOf, settings, unknownItem, submit: store } = description;
  const state = () => page().record.scan;
  const turns = inTurn();
  let scanned = nothingYet;
  const change = (values: Partial<ScanRecord>) => page().change({ scan: { ...state(), ...values } });
  const focus = (name: Field = 'catalog', options?: FocusOptions) =>
    document.getElementById(fieldIds[name] ?? '')?.focus(options);

  /** All but what was entered stays until the user has seen it. */
  const unseen = () => state().answers.filter(({ kind }) => kind !== 'entered');

  /** The next scan takes the place of what stands in the field, and is not written behind it. */
  function selectText(): void {
    const { activeElement } = document;
    if (activeElement instanceof HTMLInputElement) activeElement.select();
  }

  /** Only the last success is worth a line, and no text stands there twice. */
  function answer(told: string | NumberedError, kind: Answer['kind'], onRead?: Answer['onRead']): void {
    const { text, number } = typeof told === 'string' ? { text: told } : told;
    change({ answers: [{ text, number, kind, onRead }, ...unseen().filter((one) => one.text !== text)] });
  }

  const withdraw = (text: string) => change({ answers: state().answers.filter((one) => one.text !== text) });

  const isShown = (entered: Subject) => pageFramework.currentPage === page().id && entered === subject();

  /** A line: a dialog would turn away the next scans. Whoever has gone on reads of it on the page that he is on now. */
  function refuse(entered: Subject, text: string, number?: number): void {
    playBeside(invalidSound);
    if (isShown(entered)) answer(new NumberedError(number, text), 'refusal');
    else void tellOfWork(new NumberedError(number, `${nameOf(entered)}\n${text}`), currentSession.select());
  }

  /** The user can mend what was refused, unless the next scan has begun. */
  function giveBack(left: EnteredTexts | undefined): void {
    if (!left || scanned.first || isTyped(state())) return;
    change({ texts: left, written: left, isRefused: true });
    selectText();
  }

  function tell(entered: Subject, entry: EnteredTexts, outcome: ScanOutcome): void {
    if (outcome.result === 'written') {
      if (isShown(entered)) answer(writtenText(outcome, entry.rfid), 'entered');
    } else if (outcome.result === 'invalid') {
      const { catalog, lotCode } = outcome.item;
      refuse(entered, invalidText(outcome.item));
      // A desktop has no sound for it.
      if (isShown(entered)) playAudioWithValidation(invalidSound, catalog, lotCode);
    } else {
      if (isShown(entered)) giveBack(outcome.left);
      for (const { number, text } of outcome.errors) refuse(entered, `${entryText(entry)}\n${text}`, number);
    }
  }

  /** The next scan does not wait until it is stored. */
  const enter = (entered: Subject, entry: EnteredTexts) =>
    void tryCatch(async () => tell(entered, entry, await store(entered, entry)));

  /** What is said of a scan that waits goes with it. */
  function setScanned(next: Scanned): void {
    const { first } = scanned;
    scanned = next;
    if (first && first !== next.first) withdraw(earlyText(first));
  }

  /** Gives what waits, unless the user has taken it out of its field. */
  function firstIn({ texts, written }: ScanRecord): Scan | undefined {
    const { first, made } = scanned;
    const field = first && fieldOf(first);
    if (!field || !written[field] || texts[field] === written[field]) return first;
    setScanned({ made });
    return undefined;
  }

  /** What the fields hold. No tag takes a lot that waits for its number. */
  function takeEntry(record: ScanRecord): EnteredTexts {
    const { texts } = record;
    const first = firstIn(record);
    if (!first) return { ...texts, typed: itemFields };
    const field = fieldOf(first);
    const isLeft = field === 'lot' && texts.rfid !== '';
    if (!isLeft) setScanned({ made: scanned.made });
    return { ...texts, [field]: isLeft ? '' : first.text, typed: itemFields.filter((one) => one !== field) };
  }

  /** Names an implant as the line about it will. */
  async function nameImplant({ number, lot }: Implant): Promise<string> {
    const texts = { catalog: number.text, lot: lot?.text ?? '' };
    const item = await identify(texts, settings(), unknownItem).catch(() => undefined);
    return item ? writtenText({ item }) : entryText({ ...texts, rfid: '' });
  }

  /** No scan can answer, and none is taken meanwhile. */
  async function isOnOneBox(entered: Subject, implant: Implant): Promise<boolean> {
    const text = message('msgOnOneBox', await nameImplant(implant));
    const buttons = [label('lbl_yes'), label('lbl_no')];
    return isShown(entered) && (await ask({ text, buttons, isForFingers: true })) === 0;
  }

  async function follow(entered: Subject, step: Step, rfid: string): Promise<void> {
    const { next, implant, alone = [], early, repeated, question } = step;
    if (question) {
      const isOne = await isOnOneBox(entered, question.implant);
      if (isOne) scannerOptions.isLotFirst = !scannerOptions.isLotFirst;
      return follow(entered, isOne ? question.yes : question.no, rfid);
    }
    setScanned(next);
    for (const scan of alone) {
      withdraw(twiceText(scan));
      refuse(entered, aloneText(scan));
    }
    if (early) refuse(entered, earlyText(early));
    if (repeated) refuse(entered, twiceText(repeated));
    if (!implant) return;
    const { texts } = state();
    if (rfid && isShown(entered)) change({ texts: { ...texts, rfid: '' } });
    enter(entered, { catalog: implant.number.text, lot: implant.lot?.text ?? '', rfid });
  }

  async function read(entered: Subject, text: string): Promise<Scan> {
    try {
      return await readOne(text, settings(), unknownItem);
    } catch (error) {
      const isKnown = error instanceof NumberedError;
      const reason = isKnown ? error.text : String(error);
      refuse(entered, `${withoutSeparators(text)}\n${reason}`, isKnown ? error.number : undefined);
      return { kind: 'refused', text, name: text };
    }
  }

  /** Shows what waits. Nothing is written where the next scan is being typed. */
  function showFirst(entered: Subject, next?: Field): void {
    if (!isShown(entered)) return;
    const { first } = scanned;
    const { texts, written } = state();
    const shown = { catalog: '', lot: '', ...(first && { [fieldOf(first)]: first.name }) };
    const free = itemFields.filter((field) => texts[field] === written[field]);
    const news = Object.fromEntries(free.map((field) => [field, shown[field]]));
    change({ texts: { ...texts, ...news }, written: { ...written, ...news }, isRefused: false });
    if (free.length === 2) focus(next ?? (shown.catalog ? 'lot' : 'catalog'));
  }

  /** The scan alone, when the scanner has written it behind what stood there. */
  function takeScan(field: Field): string {
    const { texts, written } = state();
    const text = texts[field];
    const scan = text.startsWith(written[field]) ? text.slice(written[field].length) : '';
    if (!written[field] || !isBarcode(scan, settings())) return text;
    change({ texts: { ...texts, [field]: written[field] } });
    return scan;
  }

  async function workOff(entered: Subject, field: Field, text: string, before: ScanRecord): Promise<void> {
    const { texts, written } = before;
    const isChanged = (place: Field) => texts[place] !== written[place];
    const scan = await read(entered, text);
    if (field === 'rfid' && scan.kind === 'text') {
      enter(entered, takeEntry(before));
      return showFirst(entered, 'rfid');
    }
    firstIn(before);
    const typed = itemFields.filter((place) => place !== field && texts[place] && isChanged(place));
    const rfid = field !== 'rfid' && isChanged('rfid') ? texts.rfid : '';
    const scans = [...(await Promise.all(typed.map((place) => read(entered, texts[place])))), scan];
    for (const one of scans) await follow(entered, take(one, scanned, scannerOptions.isLotFirst), rfid);
    showFirst(entered);
  }

  /** Scans are worked off one after the other, and the fields are free for the next one at once. */
  async function onEnter(field: Field): Promise<void> {
    const entered = subject();
    if (entered === undefined) return;
    const text = takeScan(field);
    // A lot can be shorter than any number.
    const tooShort = { catalog: scannerOptions.isLotFirst ? 1 : 3, lot: 1, rfid: 0 };
    if (text.length <= tooShort[field]) return selectText();
    const before = state();
    const { texts, written } = before;
    if (field === 'catalog' && text === written.catalog) return focus('lot');
    const { kind } = readScan(text, settings());
    if (kind === 'other') {
      // A date on the label, say. The item goes on waiting for its lot, unless the user has taken it out of the field.
      change({ texts: { ...texts, [field]: text === texts[field] ? '' : texts[field] } });
      return playBeside(invalidSound);
    }
    const isMended = field === 'lot' && before.isRefused && texts.catalog !== '';
    if (isMended && !isBarcode(text, settings())) return submit();
    const rfid = field !== 'rfid' && texts.rfid !== written.rfid ? texts.rfid : '';
    const isNumber = field === 'catalog' ? kind !== 'lot' : namesItem(text, settings());
    const catalog = isNumber && !isWholeItem(text, settings()) ? text : '';
    change({ texts: { catalog, lot: '', rfid }, written: { ...noTexts, catalog }, isRefused: false });
    if (field !== 'rfid' || catalog) focus(catalog ? 'lot' : 'catalog');
    await turns.add(() => workOff(entered, field, text, before));
  }

  /** Also an item without a lot. */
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
      enter(entered, takeEntry(before));
      showFirst(entered);
    });
  }

  /** Whoever leaves in the middle of a text need not have meant an item by it. */
  async function isMeant(entered: Subject, entry: EnteredTexts): Promise<boolean> {
    const { catalog, lot, rfid } = entry;
    const texts = [catalog, lot, rfid].filter(Boolean);
    if (texts.every((text) => isBarcode(text, settings()))) return true;
    const item = await identify(entry, settings(), unknownItem).catch(() => undefined);
    const isTag = rfid !== '' && !catalog && !lot;
    const known = isTag ? item : item && (await findInCatalog(item));
    const isHere = pageFramework.currentPage !== 'login';
    const buttons = [label('lbl_yes'), label('lbl_no')];
    const named = known && writtenText({ item: known }, rfid);
    const answer = named && isHere ? await ask({ text: message('msgEnterTyped', named), buttons }) : -1;
    // No item has it, or its user was signed out.
    if (answer < 0)
      refuse(entered, message(known ? 'msgTypedNotEntered' : 'msgNotInCatalog', entryText(entry)));
    return answer === 0;
  }

  /** What was typed or scanned last, and the user has gone on: he reads of it on the page that he is on now. */
  async function enterLast(
    entered: Subject,
    entry: EnteredTexts,
    submitLast: Submit<Subject>,
  ): Promise<void> {
    const { catalog, lot, rfid } = entry;
    if (!lot && !rfid && !isWholeItem(catalog, settings())) {
      const scan = await read(entered, catalog);
      if (scan.kind !== 'refused') refuse(entered, aloneText(scan));
      return;
    }
    if (!(await isMeant(entered, entry))) return;
    const outcome = await submitLast(entered, entry);
    if (outcome.result === 'written') toastMsg.showMsg(writtenText(outcome, rfid));
    else tell(entered, entry, outcome);
  }

  async function endVisit(entered: Subject, before: ScanRecord, submitLast: Submit<Subject>): Promise<void> {
    const entry = await turns.add(async () => {
      const last = isTyped(before) ? takeEntry(before) : noTexts;
      const { first, made } = scanned;
      setScanned(nothingYet);
      if (!first) return last;
      // One scan was missed, and perhaps not this one: the implants before it may have the lots of other boxes.
      const names = (await Promise.all(made.map(nameImplant))).join('\n');
      refuse(entered, [aloneText(first), ...(names ? [message('msgCheckLots', names)] : [])].join('\n'));
      return last;
    });
    if (entryText(entry)) await enterLast(entered, entry, submitLast);
  }

  function onType(field: Field, text: string): void {
    // The field shows it already, and nothing else depends on it.
    const texts = { ...state().texts, [field]: text };
    Object.assign(page().record, { scan: { ...state(), texts } });
  }

  function dismiss(seen: Answer): void {
    change({ answers: state().answers.filter((one) => one !== seen) });
    seen.onRead?.();
  }

  return {
    focus,
    submit,
    answer,
    withdraw,

    field(name, labelKey) {
      const { texts } = state();
      const takesNext = name === (texts.catalog ? 'lot' : 'catalog');
      const onKey = ({ key }: KeyboardEvent) => {
        if (key === 'Enter') void tryCatch(() => onEnter(name));
      };
      return html`<label for=${fieldIds[name]}>${label(labelKey)}</label>
        <input id=${fieldIds[name]} type="text" autocapitalize="off" autocorrect="off"
          spellcheck="false" enterkeyhint="next" placeholder=" " data-takes-scans=${takesNext ? 'always' : 'focused'}
          @keydown=${onKey} ${textField({ value: texts[name], onType: (text) => onType(name, text) })} />`;
    },

    answers: () => answerLines(state().answers, dismiss),

    leave(submitLast = store) {
      const entered = subject();
      const before = state();
      // A unit that was entered last may be deleted on the page that comes now.
      change({ ...emptyFields, answers: unseen() });
      if (entered !== undefined) void tryCatch(() => endVisit(entered, before, submitLast));
    },
  };
}
