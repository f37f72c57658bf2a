/** Where the user is in a list of cases, and the way back there after the list was drawn anew. */
import { inSections, partSize, type RowCase } from './caseRows.ts';

/** The rows before a place get their true heights only as they come into sight, part by part. */
const drawingFrames = 12;

/** Not a moved mouse: it may still be on its way from the button that has led here. */
const scrolling = ['pointerdown', 'touchmove', 'wheel', 'keydown'] as const;

/** Scrolls again in each of those frames, until the user does so himself. */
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

/** A case, and how far below the upper edge of the list its row begins. */
export interface CasePlace {
  readonly id: number;
  readonly top: number;
}

const list = () => document.querySelector<HTMLElement>('.current .caseList');

/** The case whose row lies on top. */
export function findPlace(): CasePlace | undefined {
  const edge = list()?.getBoundingClientRect().top ?? 0;
  const rows = [...(list()?.querySelectorAll<HTMLElement>('[data-case]') ?? [])];
  const row = rows.find((one) => one.getBoundingClientRect().bottom > edge);
  return row && { id: Number(row.dataset.case), top: row.getBoundingClientRect().top - edge };
}

/** Brings the case back to its place after the list was drawn anew. One that has gone leaves the list as it is. */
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

/** Scrolls to the cases of that day (packed) or, if it is loaded and has none, to the next that has some or is not loaded. */
export async function showDay(day: string): Promise<void> {
  const sections = [...document.querySelectorAll<HTMLElement>('.current [data-day]')];
  const section = sections.find(({ dataset }) => (dataset.day ?? '') >= day);
  if (section) await keepScrolling(() => section.scrollIntoView());
}
