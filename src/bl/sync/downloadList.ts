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
  /** How many of the device's the server may not count, since they belong to unsent cases. */
  unsent?: Count;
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
  isComplete: (): boolean => decisiveItems.every((id) => agreesWithServer(downloadList.get(id))),
};

/** A count is a number, a number as text, or a text with two. */
const numbers = (count: Count | undefined) => (String(count).match(/\d+/g) ?? []).map(Number);

/** The server's count lies between the device's without and with what is unsent. */
export function agreesWithServer({ local, total, unsent }: Readonly<ItemProgress>): boolean {
  const ofServer = numbers(total);
  const uncertain = numbers(unsent);
  const surplus = numbers(local).map((count, position) => count - (ofServer[position] ?? Number.NaN));
  return (
    surplus.length > 0 && surplus.every((more, position) => more >= 0 && more <= (uncertain[position] ?? 0))
  );
}
