/** The headers of the weeks that the calendar shows, which may lie outside the days that the device keeps. */
import { packDate } from '../../core/dates.ts';
import type { Id } from '../../core/id.ts';
import type { HeaderValues } from '../../database/case/caseHeaderRows.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import { surgeryTimestamp } from '../../database/case/caseRecords.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import type { Preferences } from '../../database/session/setUp.ts';
import { type CaseSyncState, caseSyncStates } from '../../database/sync/caseSyncStates.ts';
import { changeUnlessUnsent } from '../../database/sync/changeUnlessUnsent.ts';
import { requestList } from '../download.ts';
import { type HeaderReply, missingFields } from './caseHeadersDownload.ts';
import type { CaseWindow } from './caseWindow.ts';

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
 * What a header on the device takes over. Not the server's mark of the usage: an upload would then replace usage
 * that the device has never seen.
 */
function changesOf(header: HeaderValues, { fullRowTime }: CaseSyncState) {
  const { caseStatusID, hospitalID, modifiedDate, physicianID, procDateTime, procTypeID } = header;
  const { salesRepID, usageStatus, branchId } = header;
  return {
    ...{ caseStatusID, hospitalID, physicianID, procDateTime, procTypeID, salesRepID, usageStatus, branchId },
    modifiedDate: modifiedDate ?? '',
    timestamp: surgeryTimestamp(procDateTime) ?? 0,
    updateDetail: fullRowTime === null ? 0 : 1,
  };
}

/** Cases with changes that the server does not have stay as they are. */
export async function syncCaseDetailsCaseHeader(
  customer: string,
  userId: Id,
  headers: readonly ScheduledCase[],
): Promise<void> {
  const states = new Map((await caseSyncStates.select(userId)).map((state) => [state.id, state]));
  const fresh = headers.filter(({ id }) => !states.has(Number(id)));
  const known = headers.flatMap((header) => {
    const state = states.get(Number(header.id));
    if (!state) return [];
    const steps = caseHeaders.steps.updateCustom(userId, header.id, changesOf(header, state));
    return [{ id: header.id, steps }];
  });
  requireOpen(customer);
  await caseHeaders.saveMultiple(
    userId,
    fresh.map((header) => ({ ...missingFields, ...header, updateDetail: 0 })),
  );
  await changeUnlessUnsent(userId, known);
}
