/** Compares the tags of the used units with what the server knows of them. */

import { executeTransaction } from '../../database/commands.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import type { Session } from '../../database/session/currentSession.ts';
import type { Steps } from '../../database/steps.ts';
import { usage } from '../../database/usage/usage.ts';
import { requestData } from '../../synchronization/download.ts';
import type { OpenCase } from './openCase.ts';

interface Tag {
  readonly RFID: string;
  readonly catNum: string | null;
  readonly lotCode: string | null;
  readonly statusId: number | string;
}

/** 1 and 2: the item can be used. */
const goodStatuses = [1, 2];

const plain = (code: string | null) => (code ?? '').toUpperCase().replaceAll('-', '');

/**
 * True when every tag is known, can be used, and belongs to the catalog number and lot of its unit. Numbers that a unit
 * lacks are taken from the server.
 */
export async function validateUsageRFIDs(session: Session, openCase: OpenCase): Promise<boolean> {
  const { customer, userId, sessionId } = session;
  const units = await usage.selectRFIDsByUserIdCaseId(userId, openCase.id);
  if (units.length === 0) return true;
  const rfids = units.map(({ rfid }) => rfid).join(',');
  const reply = await requestData<unknown>('getRFIDDetails', [customer, sessionId, openCase.id, rfids]);
  const tags = Array.isArray(reply) ? (reply as Tag[]) : [];
  const pairs = units.flatMap((unit) =>
    tags.filter(({ RFID }) => String(RFID) === String(unit.rfid)).map((tag) => ({ unit, tag })),
  );
  const steps: Steps = pairs.flatMap(({ unit, tag }) => [
    ...(unit.catalog ? [] : usage.steps.updateCatalogByRFID(userId, unit.rfid, tag.catNum ?? '')),
    ...(unit.lotCode ? [] : usage.steps.updateLotCodeByRFID(userId, unit.rfid, tag.lotCode ?? '')),
  ]);
  requireOpen(customer);
  if (steps.length > 0) await executeTransaction('customer', steps);
  return (
    tags.length >= units.length &&
    pairs.every(
      ({ unit, tag }) =>
        (!unit.catalog || plain(unit.catalog) === plain(tag.catNum)) &&
        (!unit.lotCode || plain(unit.lotCode) === plain(tag.lotCode)) &&
        goodStatuses.includes(Number(tag.statusId)),
    )
  );
}
