/** The lists that can be downloaded, with their progress, as the local data page shows them. */
import type { Count } from '../../synchronization/download.ts';
import { onScreen } from '../onScreen.ts';
import { decisiveItems, downloadItems } from './items.ts';

export interface ItemProgress {
  /** True if the list is selected for the next download. */
  isMarked: boolean;
  state: 'idle' | 'waiting' | 'running' | 'done' | 'failed';
  /** The number of entries on this device. Undefined until the entries are counted. */
  local?: Count | undefined;
  /** The number of entries on the server. Undefined until the entries are counted. */
  total?: Count | undefined;
  /** The number of local entries that belong to unsent cases. The server may not count them. */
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

  isComplete: (): boolean => decisiveItems.every((id) => agreesWithServer(downloadList.get(id))),
};

/** The count of the kits can be "3 (40)", for 3 kits with 40 items. */
const numbers = (count: Count | undefined) => (String(count).match(/\d+/g) ?? []).map(Number);

/** True if this device has as many entries as the server, apart from entries of unsent cases. */
export function agreesWithServer({ local, total, unsent }: Readonly<ItemProgress>): boolean {
  const ofServer = numbers(total);
  const uncertain = numbers(unsent);
  const surplus = numbers(local).map((count, position) => count - (ofServer[position] ?? Number.NaN));
  return (
    surplus.length > 0 && surplus.every((more, position) => more >= 0 && more <= (uncertain[position] ?? 0))
  );
}
