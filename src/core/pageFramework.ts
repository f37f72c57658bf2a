/**
 * Shows one page of the document at a time and slides from one to the next. A page is a `.page` element inside
 * `#pages`; it is addressed by "#" and its id.
 *
 * A navigation raises a start event for the page that leaves ("out") and for the page that comes ("in"), while the
 * old page still counts as current, and an end event for both once the slide is over.
 */
import { markInFront } from './inFront.ts';
import { placeToasts } from './overlays.ts';

type Direction = 'in' | 'out';
type PageHandler = (direction: Direction) => void;
type Phase = 'start' | 'end';

/** A little longer than the slide of look.css, in case the browser never reports its end. */
const slideTimeout = 400;

const handlers = new Map<string, PageHandler[]>();
let current = '';
let history: string[] = [];
let starting = false;
let navigations = 0;
let waiting: (() => void) | undefined;
let finishSlide: (() => void) | undefined;
/** By page: the button that led on from it. */
const lastPressed = new Map<string, HTMLElement>();

function pageElement(page: string): HTMLElement {
  const element = document.getElementById(page);
  if (!element?.classList.contains('page')) throw new Error(`There is no page "${page}"`);
  return element;
}

function raise(phase: Phase, page: string, direction: Direction): void {
  for (const handler of handlers.get(`${phase} ${page}`) ?? []) {
    // One screen's fault must not leave the app between two pages.
    try {
      handler(direction);
    } catch (error) {
      reportError(error);
    }
  }
}

/** Whoever goes by keys or by ear comes back to where he was. A text field would open a phone's keyboard. */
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
  // The browser remembers how far the page was scrolled; that holds for a user who returns to it.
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
    // Not when the user has been quick and is in one of its fields.
    if (!coming.contains(document.activeElement)) focusPage(coming, back);
    raise('end', from, 'out');
    raise('end', to, 'in');
  };
  const ended = (event: AnimationEvent) => event.target === coming && finish();
  const timer = setTimeout(finish, slideTimeout);
  finishSlide = finish;
  coming.addEventListener('animationend', ended);
}

/** Without a page: back to the one from which the current page was opened. */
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
    // An end handler may have led on in the meantime.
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
  // Coming back to a page by its own address ends the round trip that led away from it.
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

  /** The current page, and those to which the way back leads. */
  get openPages(): readonly string[] {
    return [...history, current];
  },

  /**
   * For work that ends late and must not lead a user away who has gone on. Asked on a page, or while it comes in; the
   * result says whether the user has been there ever since.
   */
  thisVisit(): () => boolean {
    const visit = navigations;
    return () => navigations === visit;
  },

  // The way of the slide follows from the pages that lie behind, not from the name that a caller uses.
  goToLeft: goTo,
  goToRight: goTo,

  /** Returns to the page from which the current one was opened; does nothing on the first page. */
  goBack(): void {
    navigate();
  },

  /** Nothing lies behind the current page any more, as on the first one. */
  forgetHistory(): void {
    history = [];
  },

  /** Nobody comes back to what the page has shown: it begins at its top. */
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
