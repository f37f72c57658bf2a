/** Finds the user's position in a list of cases, and restores it after the list was drawn again. */
import { inSections, partSize, type RowCase } from './caseRows.ts';

/**
 * The number of frames in which the list scrolls again, because rows get their real height only when they are in view.
 */
const drawingFrames = 12;

/** The events that show that the user scrolls. Mouse movements are left out, because they can follow a click. */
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

/** A case, and the distance in pixels from the upper edge of the list to its row. */
export interface CasePlace {
  readonly id: number;
  readonly top: number;
}

const list = () => document.querySelector<HTMLElement>('.current .caseList');

/** Returns the first case that is visible in the list. */
export function findPlace(): CasePlace | undefined {
  const edge = list()?.getBoundingClientRect().top ?? 0;
  const rows = [...(list()?.querySelectorAll<HTMLElement>('[data-case]') ?? [])];
  const row = rows.find((one) => one.getBoundingClientRect().bottom > edge);
  return row && { id: Number(row.dataset.case), top: row.getBoundingClientRect().top - edge };
}

/** Scrolls the list until the case is at its former place. Does nothing if the case was removed. */
export async function showCase(
  cases: readonly RowCase[],
  isDays: boolean,
  { id, top }: CasePlace,
): Promise<void> {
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
  });
}

/** Scrolls to a day, such as "2024||01||31", or to the next day that the list contains. */
export async function showDay(day: string): Promise<void> {
  const sections = [...document.querySelectorAll<HTMLElement>('.current [data-day]')];
  const section = sections.find(({ dataset }) => (dataset.day ?? '') >= day);
  if (section) await keepScrolling(() => section.scrollIntoView());
}
