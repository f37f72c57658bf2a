/** Downloads the kits that belong to a product system, with the items in each kit. */
import type { Id } from '../../core/id.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { requestData } from '../download.ts';

interface ProfileRow {
  readonly kitId: Id;
  readonly kitName: string;
  readonly productSystemName: string;
  readonly inventoryItemId: Id;
  readonly catalogNumber: string;
  readonly catalogDescription: string;
  readonly quantity: number;
}

export interface Kit {
  readonly id: Id;
  readonly name: string;
  readonly productSystemName: string;
  readonly items: readonly ProfileRow[];
}

function unique<Row>(rows: readonly Row[], idOf: (row: Row) => Id): readonly Row[] {
  const ids = new Set<Id>();
  return rows.filter((row) => !ids.has(idOf(row)) && ids.add(idOf(row)));
}

/** Returns null if the product system has no kits. */
export async function readKitProfile(productSystemId: Id): Promise<readonly Kit[] | null> {
  const { customer, sessionId } = currentSession.select();
  const { productSystemKitProfileWS: rows } = await requestData<{
    readonly productSystemKitProfileWS?: readonly ProfileRow[] | null;
  }>('getProdSysKitProfile', { customer, sessionId, productSystemId });
  if (!rows) return null;
  return unique(rows, ({ kitId }) => kitId).map(({ kitId, kitName, productSystemName }) => ({
    id: kitId,
    name: kitName,
    productSystemName,
    items: unique(
      rows.filter((row) => row.kitId === kitId),
      ({ inventoryItemId }) => inventoryItemId,
    ),
  }));
}
