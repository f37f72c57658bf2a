/** Builds a page on which the user searches for items and adds them to a cart. */
import { html, nothing, type TemplateResult } from 'lit-html';
import type { OpenCase } from '../../bl/case/openCase.ts';
import { tryCatch } from '../../core/dialogs.ts';
import { failingWith } from '../../core/failures.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { textField } from '../fields.ts';
import { emptyRow } from '../rows.ts';
import { type PullListId, scrollList, setPullActions, withPullStrips } from '../scrollLists.ts';
import { type ItemDetails, showItemDetails } from '../usage/itemDetail.ts';
import { backToCaseButton } from './caseLinks.ts';
import { type CasePage, casePage } from './casePage.ts';
import { itemButton } from './itemLine.ts';

export const pageSize = 50;

/** Milliseconds without typing after which the search starts. */
const typingPause = 1000;
/** The number of letters that a search needs. A single letter would find half of the catalog. */
const fewestLetters = 2;

interface CartUnits {
  readonly catalog: string;
  readonly quantity: number;
}

export interface Search<Item> {
  /** The texts in the search fields. */
  readonly typed: readonly string[];
  /** The texts by which `items` were found. */
  readonly texts: readonly string[];
  readonly page: number;
  /** Undefined before the first search. */
  readonly items: readonly Item[] | undefined;
  /** True if there may be more items on the next page. */
  readonly hasNext: boolean;
  readonly cart: readonly CartUnits[];
}

interface Description<Item> {
  readonly id: string;
  readonly backId: string;
  readonly back?: (openCase: OpenCase) => unknown;
  readonly wrapperId: PullListId;
  /** The key of the label for the heading. */
  readonly heading?: string;
  /** Draws the part above the search fields. */
  readonly above?: (openCase: OpenCase) => TemplateResult;
  /** The search fields. Each `name` is the key of a label. */
  readonly fields: readonly { readonly id: string; readonly name: string }[];
  /** True if the search fields are disabled. */
  readonly isLocked?: (openCase: OpenCase) => boolean;
  /** True if the list is short enough to be shown before the user types anything. */
  readonly isShownWhole?: boolean;
  /** Returns a page of the results. The first page is 0. */
  readonly find: (openCase: OpenCase, texts: readonly string[], page: number) => Promise<readonly Item[]>;
  /** Returns the items that are not in the cart yet. */
  readonly selectFree?: (openCase: OpenCase, found: readonly Item[]) => Promise<readonly Item[]>;
  readonly line: (item: Item) => ItemDetails;
  readonly onChoose: (openCase: OpenCase, item: Item) => unknown;
  /**
   * True if each item is a single unit. An added unit stays in the list until the next search, because a quick second
   * tap would otherwise add the next unit.
   */
  readonly isTakenOnce?: boolean;
  readonly unitsInCart: (openCase: OpenCase) => readonly CartUnits[] | Promise<readonly CartUnits[]>;
  readonly cart: (units: number) => TemplateResult;
}

const total = (units: readonly CartUnits[]) => units.reduce((sum, { quantity }) => sum + quantity, 0);

const isOf =
  ({ catalog }: ItemDetails) =>
  (units: CartUnits) =>
    units.catalog.toUpperCase() === catalog.toUpperCase();

export function itemSearch<Item extends object>(description: Description<Item>): CasePage<Search<Item>> {
  const {
    id,
    backId,
    back,
    wrapperId,
    heading,
    above,
    fields,
    isLocked,
    isShownWhole = false,
    isTakenOnce,
  } = description;
  const { find, selectFree, line, onChoose, unitsInCart, cart } = description;
  const noTexts = fields.map(() => '');
  const taken = new WeakSet<Item>();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let searches = 0;
  /** True if a field was emptied since the last search. Then even the same text starts a new search. */
  let isEmptied = false;

  /** Ignores the result if a newer search has started. */
  async function load(openCase: OpenCase, texts: readonly string[], page: number): Promise<void> {
    const search = ++searches;
    // Remove the space that phones add after a word.
    const wanted = texts.map((text) => text.trim());
    const { items, hasNext } = await failingWith([1016, 'msgErrorCaseDetailLoad'], async () => {
      const found = await find(openCase, wanted, page);
      const items = (await selectFree?.(openCase, found)) ?? found;
      return { items, hasNext: found.length === pageSize };
    });
    if (search !== searches || openCase !== self.record.openCase) return;
    const isSameList = texts === self.record.texts && page === self.record.page;
    self.change({ texts, page, items, hasNext });
    // Keep the scroll position if the user returns from the details of an item.
    if (!isSameList) scrollList(wrapperId).scrollTo(0);
  }

  function search(): void {
    const { openCase, typed, texts } = self.record;
    const isNew = isEmptied || typed.some((text, at) => text !== texts[at]);
    const isEnough = isShownWhole || typed.some(({ length }) => length >= fewestLetters);
    if (!openCase || !isNew || !isEnough) return;
    isEmptied = false;
    void tryCatch(() => load(openCase, typed, 0));
  }

  function onType(at: number, text: string): void {
    // Do not draw the page, because the field already shows the text.
    Object.assign(self.record, { typed: self.record.typed.with(at, text) });
    isEmptied ||= text === '';
    clearTimeout(timer);
    timer = setTimeout(search, typingPause);
  }

  async function clear(openCase: OpenCase): Promise<void> {
    clearTimeout(timer);
    searches++;
    self.change({ typed: noTexts, texts: noTexts, page: 0 });
    if (isShownWhole) await load(openCase, noTexts, 0);
    else self.change({ items: undefined });
  }

  async function choose(openCase: OpenCase, item: Item): Promise<void> {
    if (taken.has(item)) return;
    if (isTakenOnce) taken.add(item);
    self.draw();
    try {
      await onChoose(openCase, item);
    } catch (error) {
      taken.delete(item);
      self.draw();
      throw error;
    }
    self.change({ cart: await unitsInCart(openCase) });
  }

  const turnPage = (steps: number) => async () => {
    const { openCase, texts, page } = self.record;
    if (openCase) await load(openCase, texts, Math.max(0, page + steps));
  };
  setPullActions(wrapperId, { pullDownAction: turnPage(-1), pullUpAction: turnPage(1) });

  const field = (
    openCase: OpenCase,
    at: number,
    text: string,
    { id: fieldId, name }: (typeof fields)[number],
  ) =>
    html`<li class="row">
      <label for=${fieldId}>${label(name)}</label>
      <input id=${fieldId} class="value" type="text" maxlength="25" autocapitalize="off" autocorrect="off"
        spellcheck="false" enterkeyhint="search"
        ?disabled=${isLocked?.(openCase)} ${textField({ value: text, onType: (typed) => onType(at, typed) })} />
    </li>`;

  const rows = (
    openCase: OpenCase,
    items: readonly Item[],
    inCart: readonly CartUnits[],
  ) => html`<ul class="list">
    ${items.map((item) =>
      itemButton({
        ...line(item),
        isTaken: taken.has(item),
        // Show the number of added units, because unsure users would otherwise tap again and add another unit.
        units: isTakenOnce ? 0 : total(inCart.filter(isOf(line(item)))),
        onTap: () => choose(openCase, item),
        onInfo: () => showItemDetails(openCase, line(item)),
      }),
    )}
    ${emptyRow(items)}
  </ul>`;

  const self = casePage<Search<Item>>({
    id,
    record: { typed: noTexts, texts: noTexts, page: 0, items: undefined, hasNext: false, cart: [] },
    backId,
    ...(back && { back }),
    action: (_, { cart: inCart }) => cart(total(inCart)),
    body: (openCase, { typed, page, items, hasNext, cart: inCart }) => html`
      <div id=${wrapperId} class="content">
        <div class="sought" ?hidden=${page > 0}>
          ${heading ? html`<h2 class=${heading}>${label(heading)}</h2>` : nothing} ${above?.(openCase) ?? nothing}
          <ul class="list">${fields.map((one, at) => field(openCase, at, typed[at] ?? '', one))}</ul>
        </div>
        <div class="headed">
          <h2 class="lbl_available_invent_items">${label('lbl_available_invent_items')}</h2>
          <button class="btnUsageSearchClear plain" type="button" ?hidden=${page > 0}
            @click=${() => tryCatch(() => clear(openCase))}>${label('btnUsageSearchClear')}</button>
        </div>
        ${
          items
            ? withPullStrips(wrapperId, rows(openCase, items, inCart), { hasPrevious: page > 0, hasNext })
            : html`<p class="hint flowing">${message('msgSelectFromInstructions')}</p>`
        }
      </div>
      <footer class="bottom">${backToCaseButton()}</footer>
    `,
    async read(openCase) {
      const { texts, page } = self.record;
      if (isShownWhole) void tryCatch(() => load(openCase, texts, page));
      return { cart: await unitsInCart(openCase) };
    },
    shown() {
      const [first] = fields;
      if (!self.record.items && first) document.getElementById(first.id)?.focus();
    },
  });
  return self;
}
