/** Downloads the headers of all cases in the weeks that the calendar shows. */
import { packDate } from '../../core/dates.ts';
import type { Id } from '../../core/id.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import { executeTransaction } from '../../database/commands.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import type { Preferences } from '../../database/session/setUp.ts';
import { caseSyncStates } from '../../database/sync/caseSyncStates.ts';
import { requestList } from '../download.ts';
import { type HeaderReply, missingFields } from './caseHeadersDownload.ts';
import type { CaseWindow } from './caseWindow.ts';
import { listedStamps } from './listedStamps.ts';

export interface ScheduledCase extends HeaderReply {
  readonly id: number;
  readonly caseStatusID: number;
  readonly physicianID: number;
  readonly hospitalName: string | null;
  readonly physicianName: string | null;
  readonly procName: string | null;
  readonly branchName: string | null;
}

export function caseHeadersSelectCalendarSchedule(
  customer: string,
  userId: Id,
  sessionId: string,
  scope: Preferences['caseDownloads'],
  { start, end }: CaseWindow,
): Promise<ScheduledCase[]> {
  const salesRepID = { mine: userId, coverageRep: -1, both: -3, all: 0 }[scope];
  return requestList('getCaseHeadersSchedule', {
    customer,
    sessionID: sessionId,
    salesRepID,
    startDate: packDate(start),
    endDate: packDate(end),
    numRecords: 999,
    requestNum: 0,
  });
}

/**
 * Stores the headers of cases that have no full row on this device, so that the calendar can show these cases without a
 * connection. A changed case with a full row is only flagged for download, because its header and its full row must be
 * replaced together.
 */
export async function syncCaseDetailsCaseHeader(
  customer: string,
  userId: Id,
  headers: readonly ScheduledCase[],
): Promise<void> {
  const states = new Map((await caseSyncStates.select(userId)).map((state) => [state.id, state]));
  const inFull = headers.filter(({ id }) => (states.get(Number(id))?.fullRowTime ?? null) !== null);
  const others = headers.filter((header) => !inFull.includes(header));
  const changed = inFull.filter(
    ({ id, modifiedDate }) => modifiedDate !== states.get(Number(id))?.modifiedDate,
  );
  requireOpen(customer);
  await executeTransaction('customer', [
    ...caseHeaders.steps.saveMultiple(
      userId,
      others.map((header) => ({ ...missingFields, ...header, updateDetail: 0 })),
    ),
    ...caseSyncStates.steps.flagForDownload(
      userId,
      changed.map(({ id }) => id),
    ),
  ]);
  for (const { id, modifiedDate } of headers) listedStamps.note(customer, id, modifiedDate as string | null);
}
