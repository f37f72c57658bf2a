/**
 * Lists with a strip above and below the rows. The strips load the previous and the next part of the list. The user
 * taps a strip, or drags it until the list has moved beyond its first or last row.
 */
import './scrollLists.css';
import { html, type TemplateResult } from 'lit-html';
import { showError } from '../core/dialogs.ts';
import { label } from '../core/labels.ts';

type Side = 'down' | 'up';

interface PullActions {
  pullDownAction(wrapperId: string): void | Promise<void>;
  pullUpAction(wrapperId: string): void | Promise<void>;
}

/** The keys of a strip's labels. */
interface StripLabels {
  /** The label before a drag. */
  readonly idle: string;
  /** The label when the list is dragged far enough to load more rows. */
  readonly flip: string;
  /** The label after the user has dragged the list back, so that a release loads nothing. */
  readonly back: string;
}

const itemLabels: Record<Side, StripLabels> = {
  down: { idle: 'pullDownLabel', flip: 'releaseToLoad', back: 'pullDownLabel' },
  up: { idle: 'pullUpLabel', flip: 'releaseToLoad', back: 'pullUpLabel' },
};
const dayLabels: Record<Side, StripLabels> = {
  down: { idle: 'pullDownToLoadPrevDay', flip: 'releaseToRefresh', back: 'pullDownToRefresh' },
  up: { idle: 'pullUpToLoadNextDay', flip: 'releaseToRefresh', back: 'pullUpToLoadMore' },
};

/** The last part of the two strips' ids. For example, the case list has `pullDownCase` and `pullUpCase`. */
const stripNames = {
  caseViewScrollWrapper: 'Case',
  caseDetailList_usage_assignedKitsScrollWrapper: '',
  caseDetailList_usage_catalogScrollWrapper: 'UsageCatalog',
  caseDetailList_usage_locationScrollWrapper: 'UsageLocation',
  caseDetailList_assignedKits_detailScrollWrapper: 'AssignedKitsDetail',
  inventoryCountWarehouse_newEntryScrollWrapper: 'InventoryCountWarehouseShowAll',
  inventoryCount_newEntryScrollWrapper: 'InventoryCountShowAll',
  case_requested_inventory_itemsScrollWrapper: 'RequestInventory',
};
export type PullListId = keyof typeof stripNames;

type StripState = 'idle' | 'flip' | 'back' | 'loading';
export type Strips = Readonly<Record<Side, StripState>>;

/**
 * Pixels. A touch that moves less than this is a tap. A strip loads rows only if the list is dragged further than this
 * beyond its first or last row.
 */
const threshold = 5;

/**
 * Returns the states of the strips during a drag. `offset` is the position of the list: 0 at its top, negative further
 * down, and `lowest` at its end. It is positive if the user drags the list beyond its first row. Only the strip under
 * the finger (`held`) can change to "flip".
 */
export function dragStrips(strips: Strips, held: Side | undefined, offset: number, lowest: number): Strips {
  if (offset > threshold && strips.down !== 'flip') {
    return held === 'down' ? { ...strips, down: 'flip' } : strips;
  }
  if (offset < threshold && strips.down === 'flip') return { ...strips, down: 'back' };
  if (offset < lowest - threshold && strips.up !== 'flip') {
    return held === 'up' ? { ...strips, up: 'flip' } : strips;
  }
  if (offset > lowest - threshold && strips.up === 'flip') return { ...strips, up: 'back' };
  return strips;
}

const atRest: Strips = { down: 'idle', up: 'idle' };
const states = new Map<string, Strips>();
const actions = new Map<string, PullActions>();

const stripsOf = (wrapperId: string) => states.get(wrapperId) ?? atRest;
const isLoading = ({ down, up }: Strips) => down === 'loading' || up === 'loading';
const stripId = (wrapperId: PullListId, side: Side) =>
  `${side === 'down' ? 'pullDown' : 'pullUp'}${stripNames[wrapperId]}`;
const labelsOf = (wrapperId: PullListId) => (wrapperId === 'caseViewScrollWrapper' ? dayLabels : itemLabels);

function stripText(wrapperId: PullListId, side: Side): string {
  const state = stripsOf(wrapperId)[side];
  return label(state === 'loading' ? 'lbl_loading' : labelsOf(wrapperId)[side][state]);
}

const stripClass = (state: StripState) => `pullStrip ${state === 'flip' || state === 'loading' ? state : ''}`;

/** Updates the strips without drawing the rows again. */
function setStrips(wrapperId: PullListId, strips: Strips): void {
  states.set(wrapperId, strips);
  for (const side of ['down', 'up'] as const) {
    const strip = document.getElementById(stripId(wrapperId, side));
    const text = strip?.querySelector('.pullText');
    if (!strip || !text) continue;
    strip.className = stripClass(strips[side]);
    text.textContent = stripText(wrapperId, side);
  }
}

async function load(wrapperId: PullListId, side: Side): Promise<void> {
  if (isLoading(stripsOf(wrapperId))) return;
  setStrips(wrapperId, { ...atRest, [side]: 'loading' });
  try {
    const owner = actions.get(wrapperId);
    await (side === 'down' ? owner?.pullDownAction(wrapperId) : owner?.pullUpAction(wrapperId));
  } catch (error) {
    void showError(error);
  } finally {
    setStrips(wrapperId, atRest);
  }
}

/** True if the last touch was a drag. The click that follows a drag is ignored. */
let isDrag = false;

/** Moves the list with the finger while the user drags a strip, also beyond the first and last row. */
function startDrag(wrapperId: PullListId, side: Side, event: PointerEvent): void {
  const strip = event.currentTarget as HTMLElement;
  const wrapper = document.getElementById(wrapperId);
  isDrag = false;
  if (!wrapper || !event.isPrimary || isLoading(stripsOf(wrapperId))) return;
  const startTop = wrapper.scrollTop;
  const lowest = Math.min(0, wrapper.clientHeight - wrapper.scrollHeight);
  let held: Side | undefined = side;
  const drag = new AbortController();
  const { signal } = drag;
  strip.setPointerCapture(event.pointerId);

  const move = ({ clientY }: PointerEvent) => {
    const offset = clientY - event.clientY - startTop;
    if (Math.abs(clientY - event.clientY) > threshold) isDrag = true;
    const before = stripsOf(wrapperId);
    const after = dragStrips(before, held, offset, lowest);
    // Each touch can change a strip to "flip" only once.
    if (after[side] === 'flip') held = undefined;
    if (after !== before) setStrips(wrapperId, after);
    wrapper.style.setProperty('--pulled-down', `${Math.max(0, offset)}px`);
    wrapper.style.setProperty('--pulled-up', `${Math.max(0, lowest - offset)}px`);
    wrapper.scrollTop = -offset;
  };
  const end = (released: boolean) => {
    drag.abort();
    wrapper.style.removeProperty('--pulled-down');
    wrapper.style.removeProperty('--pulled-up');
    if (stripsOf(wrapperId)[side] !== 'flip') return;
    if (released) void load(wrapperId, side);
    else setStrips(wrapperId, atRest);
  };
  strip.addEventListener('pointermove', move, { signal });
  strip.addEventListener('pointerup', () => end(true), { signal });
  strip.addEventListener('pointercancel', () => end(false), { signal });
}

function pullStrip(wrapperId: PullListId, side: Side): TemplateResult {
  // Always react to a key (`detail` is 0), because `isDrag` describes only touches.
  const tap = ({ detail }: MouseEvent) => (detail === 0 || !isDrag) && load(wrapperId, side);
  return html`<button
    id=${stripId(wrapperId, side)}
    class=${stripClass(stripsOf(wrapperId)[side])}
    type="button"
    @pointerdown=${(event: PointerEvent) => startDrag(wrapperId, side, event)}
    @click=${tap}
  >
    <span class=${side === 'down' ? 'pullDownIcon' : 'pullUpIcon'}></span>
    <span class="pullText ${labelsOf(wrapperId)[side].idle}" .textContent=${stripText(wrapperId, side)}></span>
  </button>`;
}

/** Adds a strip on each side on which there are more rows to load. */
export function withPullStrips(
  wrapperId: PullListId,
  rows: unknown,
  { hasPrevious = true, hasNext = true } = {},
): TemplateResult {
  return html`${hasPrevious ? pullStrip(wrapperId, 'down') : ''}${rows}${hasNext ? pullStrip(wrapperId, 'up') : ''}`;
}

/** Sets the functions with which the strips load rows. A strip shows "Loading" until its function has settled. */
export function setPullActions(wrapperId: PullListId, pullActions: PullActions): void {
  actions.set(wrapperId, pullActions);
}

export function scrollList(wrapperId: string) {
  const behavior = (smooth: boolean) => (smooth ? 'smooth' : 'instant');
  return {
    scrollTo(top: number, smooth = false): void {
      document.getElementById(wrapperId)?.scrollTo({ top, behavior: behavior(smooth) });
    },
    scrollToElement(element: Element, smooth = false): void {
      element.scrollIntoView({ block: 'start', behavior: behavior(smooth) });
    },
  };
}
