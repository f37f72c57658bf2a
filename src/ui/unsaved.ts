/**
 * Describes what the user has entered on the open pages and popups, but not saved. The descriptions are stored, and
 * shown at the next sign-in if the user is signed out before saving.
 */
import { type Unfinished, unfinishedWork } from '../bl/case/unfinishedWork.ts';
import { pageFramework } from '../core/pageFramework.ts';

/** Describes the unsaved entries of one page or popup. Returns undefined if everything is saved. */
type Unsaved = () => Unfinished | undefined;

const ofPages = new Map<string, Unsaved>();
const ofPopups = new Set<Unsaved>();

export function namePage(id: string, unsaved: Unsaved): void {
  ofPages.set(id, unsaved);
}

/** Adds a popup. Call the returned function when the popup closes. */
export function namePopup(unsaved: Unsaved): () => void {
  ofPopups.add(unsaved);
  return () => {
    ofPopups.delete(unsaved);
    noteUnsaved();
  };
}

/**
 * Stores a description of all unsaved entries, also of those on the pages to which the user can go back. Called
 * whenever a page or a popup is drawn.
 */
export function noteUnsaved(): void {
  const pages = pageFramework.openPages.flatMap((id) => ofPages.get(id) ?? []);
  unfinishedWork.note([...pages, ...ofPopups].flatMap((unsaved) => unsaved() ?? []));
}
