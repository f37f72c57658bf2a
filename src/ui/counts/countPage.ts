/**
 * The page on which the user scans the units of a place, and commits the count. To correct a wrong scan, the user taps
 * its row and deletes the unit.
 */
import './counts.css';
import { html, nothing, type TemplateResult } from 'lit-html';
import { type CountedPlace, isCommitting } from '../../bl/counts/commits.ts';
import { allSubmitted, countSettings, submitCount } from '../../bl/counts/countEntry.ts';
import { type EnteredTexts, type ScanOutcome, unknownItem } from '../../bl/scans/scannedItem.ts';
import { noticeOfCount } from '../../bl/unreadNotices.ts';
import { cover } from '../../core/background.ts';
import { confirmDestruction, tryCatch } from '../../core/dialogs.ts';
import { failingWith } from '../../core/failures.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import type { NumberedError } from '../../core/NumberedError.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { toastMsg } from '../../core/toastMsg.ts';
import type { CountedItem, CountedUnit, CountTotals } from '../../database/counts/countTable.ts';
import type { ScannedUnit } from '../../database/counts/inventoryCountWarehouse.ts';
import { playBeside } from '../../platform/sounds.ts';
import { committed, nothingToCommit } from '../../synchronization/counts/countUpload.ts';
import { icons } from '../icons.ts';
import { tellInPassing, withNews } from '../notices.ts';
import { type Page, page, pageHeader } from '../page.ts';
import { emptyRow } from '../rows.ts';
import { scanWithCamera } from '../scans/cameraScan.ts';
import { scanFields } from '../scans/scanFields.ts';
import { nothingScanned, type ScanRecord, unsavedScans } from '../scans/scanRecord.ts';
import { type PullListId, scrollList, setPullActions, withPullStrips } from '../scrollLists.ts';
import { expirySound, unitRow } from './countedUnit.ts';

/** The number of units that are shown while the user scans. */
const newest = 3;
/** The number of units on each page of the list after a tap on "Show All". */
const pageSize = 50;

interface Counting<Unit> {
  readonly place: CountedPlace;
  readonly scan: ScanRecord;
  readonly units: readonly Unit[];
  readonly totals: CountTotals;
  /** The position of the first shown unit in the whole list. Undefined if only the newest units are shown. */
  readonly offset: number | undefined;
  /** The positions of the shown units, such as ": 51-100". Empty until the user has turned a page. */
  readonly range: string;
  /** The name of the batch. Empty for hospitals, whose counts have no batches. */
  readonly batch: string;
}

interface Description<Unit> {
  /** The name from which the ids of the page and its elements are made. */
  readonly name: 'InventoryCount' | 'InventoryCountWarehouse';
  readonly wrapperId: PullListId;
  readonly deleteAllId: string;
  readonly save: (placeId: number, unit: ScannedUnit) => Promise<void>;
  /** Returns counted units, the newest first. */
  readonly getEntries: (placeId: number, pageSize: number, offset: number) => Promise<Unit[]>;
  readonly getTotals: (placeId: number) => Promise<CountTotals>;
  readonly getQuantity: (placeId: number, item: CountedItem) => Promise<number>;
  readonly getBatch?: (placeId: number) => Promise<string>;
  readonly removeAll: (placeId: number) => Promise<void>;
  /** Returns the message for the user. `onAccepted` is called after each accepted request. */
  readonly commit: (place: CountedPlace, onAccepted: () => unknown) => Promise<NumberedError | undefined>;
  readonly openEntry: (place: CountedPlace, unit: Unit) => unknown;
  /** Rows at the end of the page that open other pages. */
  readonly links?: (place: CountedPlace) => TemplateResult;
}

const howToSend = () => message('msgCommitSendsCount', label('commit'));

/** The value of `place` until the user has chosen a place. */
export const nowhere: CountedPlace = { kind: 'warehouse', id: 0, name: '' };

const isSamePlace = (one: CountedPlace, other: CountedPlace) =>
  one.kind === other.kind && one.id === other.id;

const noTotals = { count: 0, unsent: 0, unanswered: 0 };
const noUnits = { units: [], totals: noTotals, offset: undefined, range: '', batch: '' };

interface CountPage extends Page {
  open(place: CountedPlace): void;
}

export function countPage<Unit extends CountedUnit & Partial<ScannedUnit>>(
  description: Description<Unit>,
): CountPage {
  const { name, wrapperId, deleteAllId, save, getEntries, getTotals, getBatch, removeAll } = description;
  const { getQuantity, commit, openEntry, links } = description;
  const id = `i${name.slice(1)}_newEntry`;
  const listId = `ul${name}Catalogs`;

  const quantityOf = ({ id: placeId }: CountedPlace, { catalog, lotCode }: CountedItem) =>
    getQuantity(placeId, { catalog: catalog.toUpperCase(), lotCode: lotCode.toUpperCase() });

  /** Reads the units from `offset` on, by default only the newest units. */
  async function load(offset?: number, isTurned = false): Promise<void> {
    const { place } = self.record;
    const [units, totals, batch = ''] = await Promise.all([
      getEntries(place.id, offset === undefined ? newest : pageSize, offset ?? 0),
      getTotals(place.id),
      getBatch?.(place.id),
    ]);
    if (place !== self.record.place) return;
    const first = (offset ?? 0) + 1;
    const last = (offset ?? 0) + units.length;
    const range = isTurned ? `: ${last > first ? `${first}-${last}` : first}` : '';
    self.change({ units, totals, batch, offset, range });
    // Remove the messages about scanned units that the user has deleted or changed on another page.
    await fields.forgetUnless(async (item) => (await quantityOf(place, item)) > 0);
  }

  /** Shows the next (1) or the previous page (-1) of the list, or the last page again if there is no next page. */
  async function turnPage(steps: number): Promise<void> {
    const { offset = 0, totals } = self.record;
    const next = offset + steps * pageSize;
    if (next < 0) return;
    await load(next < totals.count ? next : offset, true);
    const list = document.getElementById(listId);
    if (list) scrollList(wrapperId).scrollToElement(list);
  }
  setPullActions(wrapperId, { pullDownAction: () => turnPage(-1), pullUpAction: () => turnPage(1) });

  async function store(place: CountedPlace, texts: EnteredTexts): Promise<ScanOutcome> {
    const outcome = await submitCount(texts, (unit) => save(place.id, unit));
    if (outcome.result !== 'written') return outcome;
    void tryCatch(load);
    return { ...outcome, total: await quantityOf(place, outcome.item) };
  }

  async function submit(place: CountedPlace, texts: EnteredTexts): Promise<ScanOutcome> {
    const outcome = await store(place, texts);
    const sound = outcome.result === 'written' && expirySound(outcome.item.expirationDate);
    if (sound) playBeside(sound);
    return outcome;
  }

  /**
   * The camera closes if a GS1 barcode shows that a unit has expired or soon expires, so that the user notices the
   * warning.
   */
  const openCamera = (place: CountedPlace) =>
    scanWithCamera({
      settings: countSettings(),
      unknownItem,
      submit: (texts) => fields.ofCamera(place, store(place, texts)),
      mark({ item }) {
        const sound = expirySound(item.expirationDate) ?? 'audio/beep-success.wav';
        return { sound, isLast: item.gtin !== '' && sound !== 'audio/beep-success.wav' };
      },
    }).finally(() => fields.focus());

  const fields = scanFields<CountedPlace>({
    fieldIds: { catalog: `txt${name}Catalog`, lot: `txt${name}LotCode` },
    page: () => self,
    subject: () => self.record.place,
    nameOf: ({ name: placeName }) => placeName,
    settings: countSettings,
    unknownItem,
    submit,
  });

  /** The message of the last commit. */
  let told = '';
  /** For each id of a place, a function that removes the last warning about unsent units. */
  const withdrawWarning = new Map<number, () => void>();

  /** When the result arrives, the user may be on another page, or signed out. */
  const commitCount = (place: CountedPlace) =>
    withNews(
      () => place.name,
      async ({ notify, tellOfWork, isForPresentUser }) => {
        // Remove the hint how to commit, and the message about the last commit, which may begin with the name of the
        // place.
        for (const text of [told, `${place.name}: ${told}`, howToSend()]) fields.withdraw(text);
        withdrawWarning.get(place.id)?.();
        const sending = commit(place, () => tryCatch(load));
        self.draw();
        const uncover = cover(undefined, undefined, () => message('msgCountOnItsWay', place.name));
        const outcome = await sending.finally(() => {
          uncover();
          return tryCatch(load);
        });
        told = outcome?.text ?? '';
        const isStillHere = pageFramework.currentPage === id && place === self.record.place;
        // A short message is enough, because the list shows which units are committed.
        if (outcome?.number === committed && isStillHere) toastMsg.showMsg(told);
        else if (outcome?.number === committed || outcome?.number === nothingToCommit) await notify(outcome);
        else if (outcome) return tellOfWork(noticeOfCount(outcome, place));
        // During the commit, the user may have entered more units and then left the page.
        if (isForPresentUser()) await tellUnsent(place);
      },
    );

  /**
   * Adds the typed unit. If nothing is typed, explains how to send the count, because the user may have wanted to do
   * that.
   */
  async function submitTyped(): Promise<void> {
    const isEmpty = Object.values(self.record.scan.texts).every((text) => text.trim() === '');
    await fields.submit();
    if (isEmpty) fields.answer(howToSend(), 'news');
  }

  /**
   * Warns the user if the place has unsent units. Does nothing on the page of the place, or on a page that was opened
   * from there, for example the page of one unit. During a commit, does nothing either, because `commitCount` calls
   * this function again at the end.
   */
  async function tellUnsent(place: CountedPlace): Promise<void> {
    const isOpen = pageFramework.openPages.includes(id) && isSamePlace(place, self.record.place);
    if (isOpen || pageFramework.currentPage === 'login' || isCommitting(place)) return;
    const { unsent } = await getTotals(place.id);
    if (unsent === 0) return;
    const warning = `${message('msgCountNotCommitted', place.name, unsent)} ${howToSend()}`;
    withdrawWarning.get(place.id)?.();
    withdrawWarning.set(place.id, tellInPassing(warning));
  }

  /** If a unit was typed but not submitted, asks the user whether to store it. Then warns about unsent units. */
  async function leave(): Promise<void> {
    const { place } = self.record;
    await fields.leave();
    await allSubmitted();
    await tellUnsent(place);
  }

  async function deleteAll(place: CountedPlace): Promise<void> {
    const { unanswered } = await getTotals(place.id);
    const more = unanswered > 0 ? `\n\n${message('msgEntriesMayStayOnServer')}` : '';
    if (!(await confirmDestruction(2004, `${message('msgAgreeToRemoveEntries')}${more}`))) return;
    await failingWith([1044, 'msgErrorRemovingEntries'], () => removeAll(place.id));
    self.change({ scan: { ...self.record.scan, answers: [] } });
    await load();
    fields.focus();
  }

  const self: Page<Counting<Unit>> = page<Counting<Unit>>({
    id,
    record: { place: nowhere, scan: nothingScanned, ...noUnits },
    view({ place, units, totals, offset, range, batch }) {
      const isLocked = isCommitting(place);
      const list = html`<ul id=${listId} class="list">
        ${units.map((unit) => unitRow(unit, () => openEntry(place, unit)))} ${emptyRow(units, 'lbl_no_entered_items')}
      </ul>`;
      return html`
        ${pageHeader({
          title: `${place.name}${range}`,
          back: { id: `backBtn${name}_newEntry`, onTap: pageFramework.goBack },
          action: html`<button id="i${name.slice(1)}Commit" class="action" type="button" ?disabled=${isLocked}
            @click=${() => tryCatch(() => commitCount(place))}>${label('commit')}</button>`,
        })}
        <div id=${wrapperId} class="content scanning">
          <div class="headed">
            <h2 class="lbl_new_entry">${label('lbl_new_entry')}</h2>
            <button id="i${name.slice(1)}_newEntry_Camera_Cat" class="scanner" type="button"
              @click=${() => tryCatch(() => openCamera(place))}>${icons.camera}${label('lbl_camera')}</button>
          </div>
          <div class="scan">
            ${fields.field('catalog', 'lbl_catalog_number')}
            <div class="pair"><span>${fields.field('lot', 'lbl_lot_code')}</span></div>
          </div>
          ${fields.answers()}
          <div class="headed">
            <h2 class="lbl_counted_items">${label('lbl_counted_items')}</h2>
            <p class="total">${label('lbl_total_inventory_count')}: <output>${totals.count}</output></p>
            <button id=${deleteAllId} class="icon" type="button" aria-label=${label('lbl_delete_all_items')}
              ?disabled=${isLocked || totals.count === 0} @click=${() => tryCatch(() => deleteAll(place))}
              >${icons.trash}</button>
          </div>
          ${
            offset === undefined
              ? html`${list}
                  <button id="btn${name}ShowAll" class="secondary" type="button" @click=${() => tryCatch(() => load(0))}
                    >${label('btnInventoryCountShowAll')}</button>`
              : withPullStrips(wrapperId, list, {
                  hasPrevious: offset > 0,
                  hasNext: offset + units.length < totals.count,
                })
          }
          ${links?.(place) ?? nothing}
        </div>
        <footer class="bottom">
          ${batch && html`<span id="lblInventoryScanBatch">${batch}</span>`}
          <button id="btn${name}Submit" class="primary" type="button" @click=${() => tryCatch(submitTyped)}
            >${label('btnInventoryCountSubmit')}</button>
        </footer>
      `;
    },
    arrive: () => load(),
    shown: () => fields.focus(),
    leave,
    // Always true, so that the app does not sign the user out if the network is lost during a count.
    isEntering: () => true,
    unsaved: ({ place, scan }) => unsavedScans(scan, place.name),
    notice: (text, onRead) => fields.answer(text, 'news', onRead),
  });

  return {
    ...self,
    open(place) {
      const { place: former, scan } = self.record;
      // Keep messages about refused units if the place is the same, because the user may not have read them.
      const answers = isSamePlace(former, place) ? scan.answers : [];
      self.change({ place, scan: { ...nothingScanned, answers }, ...noUnits });
      pageFramework.goToLeft(`#${id}`);
    },
  };
}
