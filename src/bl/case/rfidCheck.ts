/** Compares the RFID tags of the used units with the server's data on these tags. */
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { executeTransaction } from '../../database/commands.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import type { Session } from '../../database/session/currentSession.ts';
import type { Steps } from '../../database/steps.ts';
import { usage } from '../../database/usage/usage.ts';
import type { UsageRow } from '../../database/usage/usageReads.ts';
import { requestData } from '../../synchronization/download.ts';
import type { OpenCase } from './openCase.ts';

export interface Tag {
  readonly RFID: string;
  readonly catNum: string | null;
  readonly lotCode: string | null;
  readonly statusId: number | string;
  readonly status?: string | null;
}

/** The statuses of tags whose items can be used. */
const goodStatuses = [1, 2];

const plain = (code: string | null) => (code ?? '').toUpperCase().replaceAll('-', '');

type TaggedUnit = Pick<UsageRow, 'rfid' | 'catalog' | 'lotCode'>;

/** Messages about wrong values of a used unit. */
export interface UnitFaults {
  readonly catalog?: string;
  readonly lotCode?: string;
  readonly rfid?: string;
}

/** True if the entered catalog number or lot differs from the one on the tag. */
export const isOtherCode = (entered: string | null, ofTag: string | null): boolean =>
  !!entered && plain(entered) !== plain(ofTag);

export function tagFaults({ rfid, catalog, lotCode }: TaggedUnit, tags: readonly Tag[]): UnitFaults {
  const known = tags.filter(({ RFID }) => String(RFID) === String(rfid));
  const refused = known.find(({ statusId }) => !goodStatuses.includes(Number(statusId)));
  return {
    ...(known.some(({ catNum }) => isOtherCode(catalog, catNum)) && { catalog: label('lbl_rfid_mismatch') }),
    ...(known.some((tag) => isOtherCode(lotCode, tag.lotCode)) && { lotCode: label('lbl_rfid_mismatch') }),
    ...(refused && { rfid: message('lbl_rfid_invalid_status', refused.status ?? refused.statusId) }),
    ...(known.length === 0 && { rfid: label('lbl_rfid_invalid') }),
  };
}

/**
 * Returns true if every tag is known, can be used, and matches the catalog number and lot of its unit. A missing
 * catalog number or lot is filled in from the tag.
 */
export async function validateUsageRFIDs(session: Session, openCase: OpenCase): Promise<boolean> {
  const { customer, userId, sessionId } = session;
  const units = await usage.selectRFIDsByUserIdCaseId(userId, openCase.id);
  if (units.length === 0) return true;
  const rfids = units.map(({ rfid }) => rfid).join(',');
  const reply = await requestData<unknown>('getRFIDDetails', {
    customer,
    sessionId,
    caseId: openCase.id,
    rfidItems: rfids,
  });
  const tags = Array.isArray(reply) ? (reply as Tag[]) : [];
  const steps: Steps = units.flatMap(({ rfid, catalog, lotCode }) => {
    const tag = tags.find(({ RFID }) => String(RFID) === String(rfid));
    if (!tag) return [];
    return [
      ...(catalog ? [] : usage.steps.updateCatalogByRFID(userId, rfid, tag.catNum ?? '')),
      ...(lotCode ? [] : usage.steps.updateLotCodeByRFID(userId, rfid, tag.lotCode ?? '')),
    ];
  });
  requireOpen(customer);
  if (steps.length > 0) await executeTransaction('customer', steps);
  const isGood = units.every((unit) => Object.keys(tagFaults(unit, tags)).length === 0);
  openCase.refusedTags = isGood ? undefined : tags;
  return isGood;
}
