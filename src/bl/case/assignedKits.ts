/** The kits that the server has assigned to a case, and the items in each kit, page by page. */
import { unpackRecords } from '../../core/packedTexts.ts';
import { type AssignedKitRow, assignedKits } from '../../database/case/assignedKits.ts';
import { type KitItemRow, KitItems } from '../../database/case/KitItems.ts';
import { nameSystems } from '../../synchronization/case/loanerBankOrder.ts';
import { packProductSystems } from './caseValues.ts';
import type { OpenCase } from './openCase.ts';

const pageSize = 50;

export interface KitPage {
  readonly kit: AssignedKitRow;
  /** The number of items on the pages before this page. */
  readonly offset: number;
  readonly items: readonly KitItemRow[];
  readonly hasNext: boolean;
}

export const getAssignedKits = ({ userId, id }: OpenCase): Promise<AssignedKitRow[]> =>
  assignedKits.select(userId, id);

/**
 * Returns the names of the expected product systems and temporary kits (such as "TEMP-12"). A case that expects kits
 * cannot become a consignment case: `storedStatus` would set its status back to "New".
 */
export async function awaitedKits(openCase: OpenCase): Promise<readonly string[]> {
  const { userId } = openCase;
  const systems = unpackRecords(packProductSystems(openCase)).map(([id = '']) => id);
  const kits = (await getAssignedKits(openCase)).map(({ name }) => name);
  return [
    ...(await nameSystems(userId, systems)),
    ...kits.filter((name) => name.toUpperCase().includes('TEMP-')),
  ];
}

export async function getKitItems(kit: AssignedKitRow, offset = 0): Promise<KitPage> {
  const [items, count] = await Promise.all([
    KitItems.select(kit.userId, pageSize, offset, kit.id),
    KitItems.selectCount(kit.userId, kit.id),
  ]);
  return { kit, offset, items, hasNext: offset + pageSize < count };
}

/** Returns the next page, or the same page again if this is the last page. */
export const assignedKitsDetailNextPage = ({ kit, offset, hasNext }: KitPage): Promise<KitPage> =>
  getKitItems(kit, hasNext ? offset + pageSize : offset);

export const assignedKitsDetailPreviousPage = ({ kit, offset }: KitPage): Promise<KitPage> =>
  getKitItems(kit, Math.max(0, offset - pageSize));
