/** What stands on the pages and popups that are open, and only a button there saves. Its name outlives the visit. */
import { type Unfinished, unfinishedWork } from '../bl/case/unfinishedWork.ts';
import { pageFramework } from '../core/pageFramework.ts';

/** Gives nothing while all is saved. */
type Unsaved = () => Unfinished | undefined;

const ofPages = new Map<string, Unsaved>();
const ofPopups = new Set<Unsaved>();

export function namePage(id: string, unsaved: Unsaved): void {
  ofPages.set(id, unsaved);
}

/** Until the function that it gives is called. */
export function namePopup(unsaved: Unsaved): () => void {
  ofPopups.add(unsaved);
  return () => {
    ofPopups.delete(unsaved);
    noteUnsaved();
  };
}

/** Whenever something is drawn. Those pages count as well from which the one that is shown was opened. */
export function noteUnsaved(): void {
  const pages = pageFramework.openPages.flatMap((id) => ofPages.get(id) ?? []);
  unfinishedWork.note([...pages, ...ofPopups].flatMap((unsaved) => unsaved() ?? []));
}
