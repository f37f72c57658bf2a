/**
 * Shows one page of the document at a time, and slides from one page to the next. A page is a `.page` element inside
 * `#pages`. Its address is "#" and its id.
 *
 * A navigation raises a start event for the old page ("out") and for the new page ("in"), while the old page is still
 * the current one. When the slide has ended, it raises an end event for both.
 */
import { markInFront } from './inFront.ts';
import { placeToasts } from './overlays.ts';

type Direction = 'in' | 'out';
type PageHandler = (direction: Direction) => void;
type Phase = 'start' | 'end';

/** Milliseconds, a little longer than the slide in look.css, in case the browser never reports the slide's end. */
const slideTimeout = 400;

const handlers = new Map<string, PageHandler[]>();
let current = '';
let history: string[] = [];
let starting = false;
let navigations = 0;
let waiting: (() => void) | undefined;
let finishSlide: (() => void) | undefined;
/** For each page, the button with which the user left it. */
const lastPressed = new Map<string, HTMLElement>();

function pageElement(page: string): HTMLElement {
  const element = document.getElementById(page);
  if (!element?.classList.contains('page')) throw new Error(`There is no page "${page}"`);
  return element;
}

function raise(phase: Phase, page: string, direction: Direction): void {
  for (const handler of handlers.get(`${phase} ${page}`) ?? []) {
    // An error in one screen must not stop the navigation between two pages.
    try {
      handler(direction);
    } catch (error) {
      reportError(error);
    }
  }
}

/**
 * Moves the focus to the page. On the way back, moves it to the button with which the user left the page, so that users
 * of a keyboard or a screen reader find their place again. Text fields get no focus, because that would open a phone's
 * keyboard.
 */
function focusPage(page: HTMLElement, isReturn: boolean): void {
  page.focus({ preventScroll: true });
  if (isReturn) lastPressed.get(page.id)?.focus({ preventScroll: true });
}

function slide(from: string, to: string, back: boolean): void {
  const leaving = pageElement(from);
  const coming = pageElement(to);
  const classes = back ? ['slide-out-back', 'slide-in-back'] : ['slide-out', 'slide-in'];
  const { activeElement } = document;
  if (activeElement instanceof HTMLButtonElement && leaving.contains(activeElement)) {
    lastPressed.set(from, activeElement);
  }
  leaving.classList.remove('current');
  leaving.inert = true;
  coming.inert = false;
  coming.classList.add('current');
  // A page opens at its top. Only on the way back does it keep the scroll position, which the browser remembers.
  if (!back) for (const part of coming.querySelectorAll('.content')) part.scrollTop = 0;
  leaving.classList.add('leaving', classes[0] as string);
  coming.classList.add(classes[1] as string);
  current = to;
  markInFront();
  placeToasts();

  const finish = () => {
    if (finishSlide !== finish) return;
    finishSlide = undefined;
    clearTimeout(timer);
    coming.removeEventListener('animationend', ended);
    leaving.classList.remove('leaving', ...classes);
    coming.classList.remove(...classes);
    // A quick user may already be in a field of the new page, and must not lose the focus.
    if (!coming.contains(document.activeElement)) focusPage(coming, back);
    raise('end', from, 'out');
    raise('end', to, 'in');
  };
  const ended = (event: AnimationEvent) => event.target === coming && finish();
  const timer = setTimeout(finish, slideTimeout);
  finishSlide = finish;
  coming.addEventListener('animationend', ended);
}

/** Opens the page. Without a page, goes back to the page from which the current one was opened. */
function navigate(page?: string): void {
  if (starting) {
    waiting = () => navigate(page);
    return;
  }
  const to = page ?? history.at(-1);
  if (!to || to === current) return;
  pageElement(to);
  if (finishSlide) {
    finishSlide();
    // A handler of the end event may have opened another page.
    navigate(page);
    return;
  }
  const from = current;
  navigations++;
  starting = true;
  raise('start', from, 'out');
  raise('start', to, 'in');
  starting = false;
  if (page) history.push(from);
  // Opening a page from the history counts as going back to it. The later pages are removed from the history.
  const isReturn = history.includes(to);
  if (isReturn) history = history.slice(0, history.indexOf(to));
  slide(from, to, isReturn);
  const next = waiting;
  waiting = undefined;
  next?.();
}

const goTo = (address: string) => navigate(address.replace(/^#/, ''));

const listenTo = (phase: Phase) => (page: string, handler: PageHandler) => {
  const key = `${phase} ${page}`;
  handlers.set(key, [...(handlers.get(key) ?? []), handler]);
};

export const pageFramework = {
  get currentPage(): string {
    return current;
  },

  /** The current page, and the pages to which the user can go back. */
  get openPages(): readonly string[] {
    return [...history, current];
  },

  /**
   * Returns a function that returns true until the user leaves the page. Slow work calls it before opening a page, so
   * that users who have moved on are not taken away. Call `thisVisit` while the page is open or about to open.
   */
  thisVisit(): () => boolean {
    const visit = navigations;
    return () => navigations === visit;
  },

  // Both names do the same: the direction of the slide depends on the history.
  goToLeft: goTo,
  goToRight: goTo,

  /** Returns to the page from which the current one was opened; does nothing on the first page. */
  goBack(): void {
    navigate();
  },

  /** Clears the history, so that the user cannot go back from the current page. */
  forgetHistory(): void {
    history = [];
  },

  /** Removes a page from the history, because its content will change. The page then opens at its top. */
  forget(page: string): void {
    history = history.filter((one) => one !== page);
  },

  onPageStart: listenTo('start'),
  onPageEnd: listenTo('end'),

  /** Shows the first page, without a slide. */
  showFirst(page: string): void {
    for (const element of document.querySelectorAll<HTMLElement>('.page'))
      element.inert = element.id !== page;
    raise('start', page, 'in');
    pageElement(page).classList.add('current');
    current = page;
    raise('end', page, 'in');
  },
};
