/**
 * Stores descriptions of the unsaved entries on the open pages and popups. The next sign-in shows the descriptions if
 * the user is signed out before saving.
 */
import { type Unfinished, unfinishedWork } from '../bl/case/unfinishedWork.ts';
import { pageFramework } from '../core/pageFramework.ts';

/** Describes the unsaved entries of a page or popup. Returns undefined if everything is saved. */
type Unsaved = () => Unfinished | undefined;

const ofPages = new Map<string, Unsaved>();
const ofPopups = new Set<Unsaved>();

export function namePage(id: string, unsaved: Unsaved): void {
  ofPages.set(id, unsaved);
}

/** Call the returned function when the popup closes. */
export function namePopup(unsaved: Unsaved): () => void {
  ofPopups.add(unsaved);
  return () => {
    ofPopups.delete(unsaved);
    noteUnsaved();
  };
}

/** Stores the descriptions for all open popups and pages, also for pages to which the user can go back. */
export function noteUnsaved(): void {
  const pages = pageFramework.openPages.flatMap((id) => ofPages.get(id) ?? []);
  unfinishedWork.note([...pages, ...ofPopups].flatMap((unsaved) => unsaved() ?? []));
}
