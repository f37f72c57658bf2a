/** How far each entry of the download list is. The runner and the comparison write it; the page shows it. */
import type { Count } from '../../synchronization/download.ts';
import { onScreen } from '../onScreen.ts';
import { decisiveItems, downloadItems } from './items.ts';

export interface ItemProgress {
  /** The next run downloads it. */
  isMarked: boolean;
  state: 'idle' | 'waiting' | 'running' | 'done' | 'failed';
  /** How many entries the device has, and the server; nothing until somebody has counted. */
  local?: Count | undefined;
  total?: Count | undefined;
}

const items = new Map(
  downloadItems.map(({ id }): [string, ItemProgress] => [id, { isMarked: false, state: 'idle' }]),
);

export const downloadList = {
  isComparing: false,
  isDownloading: false,

  get: (id: string): Readonly<ItemProgress> => items.get(id) ?? { isMarked: false, state: 'idle' },

  get marked(): string[] {
    return [...items].filter(([, { isMarked }]) => isMarked).map(([id]) => id);
  },

  change(ids: string | readonly string[], values: Partial<ItemProgress>): void {
    for (const id of [ids].flat()) Object.assign(items.get(id) ?? {}, values);
    void onScreen.downloadsChanged.raise();
  },

  setBusy(values: { isComparing?: boolean; isDownloading?: boolean }): void {
    Object.assign(downloadList, values);
    void onScreen.downloadsChanged.raise();
  },

  /** Every count without which the user cannot work agrees with the server's. */
  isComplete: (): boolean =>
    decisiveItems.every((id) => {
      const { local, total } = downloadList.get(id);
      return local !== undefined && isSameCount(local, total);
    }),
};

/** The server may send a number as text. */
export function isSameCount(one: Count | undefined, other: Count | undefined): boolean {
  return String(one) === String(other);
}
