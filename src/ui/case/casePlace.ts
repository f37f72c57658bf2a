/** Finds the user's position in a list of cases, and restores it after the list was drawn again. */
import { inSections, partSize, type RowCase } from './caseRows.ts';

/**
 * The number of frames in which the list scrolls to the wanted row. One scroll is not enough, because rows get their
 * real height only when they are in view.
 */
const drawingFrames = 12;

/**
 * The events that show that the user scrolls. Mouse movements are left out, because they often continue after a click.
 */
const scrolling = ['pointerdown', 'touchmove', 'wheel', 'keydown'] as const;

/** Calls `scroll` in each of the next frames, but stops when the user scrolls. */
async function keepScrolling(scroll: () => void): Promise<void> {
  const end = new AbortController();
  const { signal } = end;
  for (const event of scrolling)
    document.addEventListener(event, () => end.abort(), { signal, passive: true, capture: true });
  for (let frame = 0; frame < drawingFrames && !signal.aborted; frame++) {
    scroll();
    await new Promise(requestAnimationFrame);
  }
  end.abort();
}

/** Where a list of cases is scrolled to, and which case has the focus. */
export interface CasePlace {
  readonly id: number;
  /** The distance in pixels from the upper edge of the list to the row of this case. */
  readonly top: number;
  readonly focusedId: string | undefined;
}

const list = () => document.querySelector<HTMLElement>('.current .caseList');

/** Returns the place of the row that the user has reached with the keyboard, or else of the first visible row. */
export function findPlace(): CasePlace | undefined {
  const edge = list()?.getBoundingClientRect().top ?? 0;
  const rows = [...(list()?.querySelectorAll<HTMLElement>('[data-case]') ?? [])];
  const row =
    rows.find((one) => one.matches(':focus-visible')) ??
    rows.find((one) => one.getBoundingClientRect().bottom > edge);
  return (
    row && {
      id: Number(row.dataset.case),
      top: row.getBoundingClientRect().top - edge,
      focusedId: rows.find((one) => one === document.activeElement)?.dataset.case,
    }
  );
}

/**
 * Moves the focus back to a case after its row was replaced, for example because the day of the case has changed. Does
 * nothing if the new row is not drawn yet, or if the user has moved the focus.
 */
export function focusCase({ focusedId }: CasePlace): void {
  const { activeElement } = document;
  const row = list()?.querySelector<HTMLElement>(`[data-case="${focusedId}"]`);
  if (!row || (activeElement && activeElement !== document.body && !activeElement.matches('.page'))) return;
  row.focus({ preventScroll: true });
  if (row.matches(':focus-visible')) row.scrollIntoView({ block: 'nearest' });
}

/** Scrolls the list until the case is at its former place. Does nothing if the case was removed. */
export async function showCase(cases: readonly RowCase[], isDays: boolean, place: CasePlace): Promise<void> {
  const { id, top } = place;
  const isIt = (one: RowCase) => one.id === id;
  const sections = inSections(cases, isDays);
  const at = sections.findIndex((section) => section.some(isIt));
  const part = Math.floor((sections[at]?.findIndex(isIt) ?? 0) / partSize);
  if (at < 0) return;
  await keepScrolling(() => {
    const content = list();
    const section = content?.querySelectorAll('section')[at];
    const row =
      section?.querySelector(`[data-case="${id}"]`) ?? section?.querySelectorAll('ul')[part] ?? section;
    if (!content || !row) return;
    content.scrollTop += row.getBoundingClientRect().top - content.getBoundingClientRect().top - top;
    focusCase(place);
  });
}

/** Scrolls to a day, such as "2024||01||31", or to the next day that the list contains. */
export async function showDay(day: string): Promise<void> {
  const sections = [...document.querySelectorAll<HTMLElement>('.current [data-day]')];
  const section = sections.find(({ dataset }) => (dataset.day ?? '') >= day);
  if (section) await keepScrolling(() => section.scrollIntoView());
}
