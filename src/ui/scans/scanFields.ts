/**
 * The fields into which a hand scanner types one item after another. The text goes with its Enter, so that the next scan
 * can follow at once.
 */
import './scans.css';
import { html, type TemplateResult } from 'lit-html';
import {
  type EnteredTexts,
  findInCatalog,
  identify,
  isWholeItem,
  type ScannedItem,
  type ScanOutcome,
} from '../../bl/scans/scannedItem.ts';
import { ask, tryCatch } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { toastMsg } from '../../core/toastMsg.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import {
  type ItemTexts,
  isBarcode,
  isSameItem,
  namesItem,
  readScan,
  type ScanSettings,
  withoutSeparators,
} from '../../external/barcodes.ts';
import { playAudioWithValidation, playBeside } from '../../platform/sounds.ts';
import { textField } from '../fields.ts';
import { tellOfWork } from '../notices.ts';
import { type Answer, answerLines, writtenText } from './answers.ts';
import {
  begunItem,
  emptyFields,
  isBegun,
  isKnown,
  isTagLeft,
  noItem,
  noTexts,
  type ScanRecord,
  typedEntry,
} from './scanRecord.ts';

type Field = 'catalog' | 'lot' | 'rfid';

const invalidText = ({ catalog, lotCode }: Pick<ScannedItem, 'catalog' | 'lotCode'>) =>
  message('msgInvalidCatalogLotCodeList', catalog, lotCode);

const entryText = ({ catalog, lot, rfid }: EnteredTexts) =>
  withoutSeparators([catalog, lot, rfid].filter(Boolean).join(', '));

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
  /** How many have come. */
  let scans = 0;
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
    if (!left || state().waiting !== undefined || isBegun(state())) return;
    change({ texts: left, written: left });
    if (left.catalog && !left.lot) focus('lot');
    else selectText();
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

  async function numberOf(item: ItemTexts): Promise<string> {
    const known = await identify(item, settings()).catch(() => undefined);
    return (known?.catalog ?? item.catalog).toUpperCase();
  }

  /** One box or two: nothing but the user's eyes can tell. */
  async function tellRepeated(entered: Subject, item: ItemTexts): Promise<void> {
    refuse(entered, message('msgItemScannedTwice', await numberOf(item)));
  }

  /** The next item was scanned before the lot of this one. It may have been the same item, now with its lot. */
  async function tellLeftOut(entered: Subject, leftOut: ItemTexts, next?: ScanOutcome): Promise<void> {
    const number = await numberOf(leftOut);
    const isSame = next?.result === 'written' && next.item.catalog.toUpperCase() === number;
    if (isSame) return;
    withdraw(message('msgItemScannedTwice', number));
    refuse(entered, message('msgItemWithoutLot', number));
  }

  /** The item before lacks its lot, and the next scan is the lot of this one. False when that has come already. */
  async function goOnWith(entered: Subject, { catalog }: ItemTexts, next: string): Promise<boolean> {
    const scan = scans;
    const before = { catalog, lot: '' };
    const isSame = (await numberOf(before)) === withoutSeparators(next).toUpperCase();
    if (scan !== scans || isBegun(state()) || !isShown(entered)) return false;
    void tryCatch(() => waitForLot(isSame ? catalog : next));
    if (catalog) await (isSame ? tellRepeated : tellLeftOut)(entered, before);
    return true;
  }

  async function enter(entry: EnteredTexts, leftOut?: ItemTexts, next?: Field): Promise<void> {
    const entered = subject();
    if (entered === undefined) return;
    const scan = scans;
    change(emptyFields);
    focus(next);
    const outcome = await store(entered, entry);
    if (leftOut) await tellLeftOut(entered, leftOut, outcome);
    const other = outcome.result === 'invalid' && scan === scans ? outcome.next : undefined;
    if (!other || !(await goOnWith(entered, entry, other))) tell(entered, entry, outcome);
  }

  /** The next lot may be that of the item which cannot be read, so no other may go on waiting for it. */
  async function tellUnreadable(entered: Subject, gtin: string, scan: string): Promise<void> {
    const { waiting } = state();
    const text = message('msgUnreadableBarcode', gtin);
    answer(text, 'refusal');
    if (waiting === undefined || isSameItem(waiting, scan, settings())) return;
    change(emptyFields);
    focus();
    await tellLeftOut(entered, { catalog: waiting, lot: '' });
  }

  /** A GTIN that the device does not know need not wait for its lot. */
  async function waitForLot(scan: string): Promise<void> {
    const entered = subject();
    const texts = { ...state().texts, catalog: scan, lot: '' };
    change({ texts, written: texts, waiting: scan });
    focus('lot');
    if (!isBarcode(scan, settings())) return;
    const isStillThere = () => state().waiting === scan && state().texts.catalog === scan;
    try {
      const item = await identify({ catalog: scan, lot: '' }, settings(), unknownItem);
      if (!item || !isStillThere()) return;
      const named = { ...state().texts, catalog: item.catalog };
      change({ texts: named, written: { ...state().written, catalog: item.catalog } });
    } catch (error) {
      if (!isStillThere()) return;
      change(emptyFields);
      focus();
      if (!(error instanceof NumberedError) || entered === undefined) throw error;
      const refused = { ...noTexts, catalog: scan };
      tell(entered, refused, { result: 'refused', errors: [error] });
    }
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

  async function onEnter(field: Field): Promise<void> {
    const entered = subject();
    if (entered === undefined) return;
    scans++;
    const text = takeScan(field);
    const isTag = field === 'rfid' && !isBarcode(text, settings());
    if (isTag) {
      // Without its end the next tag would run on into this one.
      if (text) await enter(typedEntry(state()), undefined, 'rfid');
      return;
    }
    if (text.length <= (field === 'catalog' ? 3 : 1)) return selectText();
    if (field === 'rfid' || (namesItem(text, settings()) && isTagLeft(state()))) {
      change({ texts: { ...state().texts, rfid: '' } });
    }
    const { texts, written } = state();
    if (field === 'catalog' && text === written.catalog) return focus('lot');
    const scan = readScan(text, settings());
    const { kind } = scan;
    if (kind === 'other' || kind === 'unreadable') {
      // A date on the label, say. The item goes on waiting for its lot, unless the user has taken it out of the field.
      change({ texts: { ...texts, [field]: text === texts[field] ? '' : texts[field] } });
      playBeside(invalidSound);
      if (kind === 'unreadable') await tellUnreadable(entered, scan.gtin, text);
      return;
    }
    const before = field === 'catalog' && text === texts.catalog ? undefined : begunItem(state());
    const { rfid } = texts;
    // The focus may have been in the wrong field, so it counts only where the barcode does not say what it is.
    const isLot = field === 'lot' || kind === 'lot';
    if (isLot && !namesItem(text, settings())) {
      await enter({ ...(before?.item ?? noItem), lot: text, rfid });
      return;
    }
    const leftOut = before?.isRefused ? undefined : before?.item;
    if (isWholeItem(text, settings())) {
      await enter({ catalog: text, lot: '', rfid }, leftOut);
      return;
    }
    if (leftOut) {
      const tell = isSameItem(leftOut.catalog, text, settings()) ? tellRepeated : tellLeftOut;
      void tryCatch(() => tell(entered, leftOut));
    }
    await waitForLot(text);
  }

  async function submit(): Promise<void> {
    const { texts } = state();
    if (Object.values(texts).every((text) => text.trim() === '')) return focus();
    if (isBarcode(texts.rfid, settings())) return onEnter('rfid');
    if (namesItem(texts.lot, settings())) return onEnter('lot');
    if (readScan(texts.catalog, settings()).kind === 'unreadable') return onEnter('catalog');
    await enter(typedEntry(state()));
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
    const named = known && writtenText({ result: 'written', item: known, quantity: 1 }, rfid);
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
      const number = await numberOf(entry);
      withdraw(message('msgItemScannedTwice', number));
      playBeside(invalidSound);
      return refuse(entered, message('msgItemWithoutLot', number));
    }
    if (!(await isMeant(entered, entry))) return;
    const outcome = await submitLast(entered, entry);
    if (outcome.result === 'written') toastMsg.showMsg(writtenText(outcome, rfid));
    else tell(entered, entry, outcome);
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
      const isTold = isKnown(state());
      const entry = typedEntry(state());
      // A unit that was entered last may be deleted on the page that comes now.
      change({ ...emptyFields, answers: unseen() });
      if (entered !== undefined && !isTold) void tryCatch(() => enterLast(entered, entry, submitLast));
    },
  };
}
