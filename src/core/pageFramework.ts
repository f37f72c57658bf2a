/**
 * Shows one page at a time, with a slide between two pages. A page is a `.page` element inside `#pages`. Its address is
 * "#" and its id, for example "#home".
 *
 * Before the slide, a start event is raised for the old page ("out") and for the new page ("in"), while the old page is
 * still the current page. After the slide, an end event is raised for both pages.
 */
import { markInFront } from './inFront.ts';
import { placeToasts } from './overlays.ts';

type Direction = 'in' | 'out';
type PageHandler = (direction: Direction) => void;
type Phase = 'start' | 'end';

/** Milliseconds until the slide counts as ended if the browser does not report its end. The slide itself is shorter. */
const slideTimeout = 400;

const handlers = new Map<string, PageHandler[]>();
let current = '';
let history: string[] = [];
let starting = false;
let navigations = 0;
let waiting: (() => void) | undefined;
let finishSlide: (() => void) | undefined;
/** The button with which the user left each page, by the id of the page. */
const lastPressed = new Map<string, HTMLElement>();

function pageElement(page: string): HTMLElement {
  const element = document.getElementById(page);
  if (!element?.classList.contains('page')) throw new Error(`There is no page "${page}"`);
  return element;
}

function raise(phase: Phase, page: string, direction: Direction): void {
  for (const handler of handlers.get(`${phase} ${page}`) ?? []) {
    // An error in one screen must not stop the navigation.
    try {
      handler(direction);
    } catch (error) {
      reportError(error);
    }
  }
}

/**
 * Moves the focus to the page or, if the user returns to the page, to the button with which the user left it. So users
 * of a keyboard or a screen reader find their place again. Text fields never get the focus, because that would open the
 * phone's keyboard.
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
  // A new page is shown from its top. If the user returns, the browser restores the scroll position.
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
    // Do not move the focus if the user has already tapped a field of the new page.
    if (!coming.contains(document.activeElement)) focusPage(coming, back);
    raise('end', from, 'out');
    raise('end', to, 'in');
  };
  const ended = (event: AnimationEvent) => event.target === coming && finish();
  const timer = setTimeout(finish, slideTimeout);
  finishSlide = finish;
  coming.addEventListener('animationend', ended);
}

/** Opens the given page or, if none is given, the page from which the current page was opened. */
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
    // An event handler may have opened another page at the end of the slide. So start again from the page that is open
    // now.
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
  // If the page is in the history, the user returns to it. All later pages are removed from the history.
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

  /** The ids of the current page and of all pages to which the user can go back. */
  get openPages(): readonly string[] {
    return [...history, current];
  },

  /**
   * Returns a function that returns true until the user leaves the current page. After that, slow work must not open
   * another page. Call `thisVisit` while the page is open, or in its start event.
   */
  thisVisit(): () => boolean {
    const visit = navigations;
    return () => navigations === visit;
  },

  // Both functions do the same. The direction of the slide depends on the history.
  goToLeft: goTo,
  goToRight: goTo,

  goBack(): void {
    navigate();
  },

  /** Prevents the user from going back from the current page. */
  forgetHistory(): void {
    history = [];
  },

  /** Removes a page from the history because it gets other content, so that it opens at its top again. */
  forget(page: string): void {
    history = history.filter((one) => one !== page);
  },

  onPageStart: listenTo('start'),
  onPageEnd: listenTo('end'),

  /** Shows the first page after the start of the app, without a slide. */
  showFirst(page: string): void {
    for (const element of document.querySelectorAll<HTMLElement>('.page'))
      element.inert = element.id !== page;
    raise('start', page, 'in');
    pageElement(page).classList.add('current');
    current = page;
    raise('end', page, 'in');
  },
};
