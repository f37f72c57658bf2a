/**
 * Downloads the case headers. The server's time stamps show which cases are new or have changed. These are flagged, and
 * `caseDetailService` then downloads them in full.
 */
import type { ConfigType } from 'dayjs';
import { packDate } from '../../core/dates.ts';
import type { Id } from '../../core/id.ts';
import type { HeaderValues } from '../../database/case/caseHeaderRows.ts';
import { caseHeaders as table } from '../../database/case/caseHeaders.ts';
import { reportNumbers, reportTexts } from '../../database/case/caseRecords.ts';
import { executeTransaction } from '../../database/commands.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import { salesReps } from '../../database/lists/salesReps.ts';
import type { Preferences } from '../../database/session/setUp.ts';
import { type CaseSyncState, caseSyncStates } from '../../database/sync/caseSyncStates.ts';
import { requestList } from '../download.ts';
import { caseWindow } from './caseWindow.ts';
import { listedStamps } from './listedStamps.ts';

interface TimeStamp {
  readonly id: Id;
  /** The time of the case's last change by the server's clock, as `packDate` writes it. */
  readonly timestamp: string;
}

export interface HeaderReply extends HeaderValues {
  readonly procDateTime: string;
  readonly physicianName?: string | null;
}

type Service = 'getCaseTimestamps' | 'getCaseHeadersSchedule';

/** Sends one request for each representative, one after another. */
async function requestForReps<Entry>(
  service: Service,
  customer: string,
  sessionId: string,
  salesRepIds: readonly Id[],
  [startDate, endDate]: readonly [start: string, end: string],
): Promise<Entry[]> {
  const lists: Entry[][] = [];
  for (const salesRepID of salesRepIds) {
    const values = {
      customer,
      sessionID: sessionId,
      salesRepID,
      startDate,
      endDate,
      numRecords: 999,
      requestNum: 0,
    };
    lists.push(await requestList<Entry>(service, values));
  }
  return lists.flat();
}

function getCaseTimestampsData(
  customer: string,
  sessionId: string,
  salesRepIds: readonly Id[],
  startDate: string,
  endDate: string,
): Promise<TimeStamp[]> {
  return requestForReps('getCaseTimestamps', customer, sessionId, salesRepIds, [startDate, endDate]);
}

/** For the server, -1 means all cases that the user covers, and -3 means these and the user's own. */
async function scopeIds(scope: Preferences['caseDownloads'], userId: Id, salesRepId?: Id): Promise<Id[]> {
  if (scope === 'mine') return [salesRepId || userId];
  if (scope === 'coverageRep') return [-1];
  if (scope === 'both') return [-3];
  const reps = await salesReps.selectAllSalesReps(userId);
  return reps.length > 0 ? reps.map(({ salesRepID }) => salesRepID) : [0];
}

export const missingFields: Partial<HeaderValues> = {
  ...Object.fromEntries(reportTexts.map((name) => [name, ''])),
  ...Object.fromEntries(reportNumbers.map((name) => [name, 0])),
  errorCode: 0,
  patient: '',
  sex: '',
  survey: 0,
};

/**
 * Returns the headers of cases that the device does not have in full (`fresh`), and the ids of cases to download again
 * (`changed`). The headers of changed cases are not stored yet, because all values of a case are replaced together.
 */
export function compareHeaders(
  timeStamps: readonly TimeStamp[],
  headers: readonly HeaderReply[],
  states: readonly CaseSyncState[],
) {
  const headersById = new Map(headers.map((header) => [Number(header.id), header]));
  const statesById = new Map(states.map((state) => [state.id, state]));
  const fresh: HeaderValues[] = [];
  const changed: number[] = [];
  for (const [id, timestamp] of new Map(timeStamps.map((entry) => [Number(entry.id), entry.timestamp]))) {
    const header = headersById.get(id);
    const state = statesById.get(id);
    if (!header?.branchId || state?.isUnsent) continue;
    if (!state || state.fullRowTime === null) {
      const modifiedDate = timestamp || header.modifiedDate;
      fresh.push({ ...missingFields, ...header, modifiedDate, updateDetail: 1 });
    } else if (state.updateDetail || (timestamp && timestamp !== state.modifiedDate)) changed.push(id);
  }
  return { fresh, changed };
}

/**
 * Updates the headers of the cases in the scope and the given days. Returns the ids of all cases that the server lists.
 * Without dates, the days come from the user's preferences. `salesRepId` selects another representative's cases instead
 * of the user's own.
 */
export async function caseHeaders(
  customer: string,
  userId: Id,
  sessionId: string,
  scope: Preferences['caseDownloads'],
  dateStart?: ConfigType,
  dateEnd?: ConfigType,
  salesRepId?: Id,
): Promise<number[]> {
  const { start, end } = caseWindow(dateStart, dateEnd);
  const range = [packDate(start), packDate(end)] as const;
  const salesRepIds = await scopeIds(scope, userId, salesRepId);
  const entries = await getCaseTimestampsData(customer, sessionId, salesRepIds, ...range);
  // A list without any valid id counts as empty, so that no case is deleted from the device because of it.
  const timeStamps = entries.filter(({ id }) => Number(id) > 0);
  if (timeStamps.length === 0) return [];
  const headers = await requestForReps<HeaderReply>(
    'getCaseHeadersSchedule',
    customer,
    sessionId,
    salesRepIds,
    range,
  );
  const states = await caseSyncStates.select(userId);
  const { fresh, changed } = compareHeaders(timeStamps, headers, states);
  requireOpen(customer);
  await executeTransaction('customer', [
    ...table.steps.saveMultiple(userId, fresh),
    ...caseSyncStates.steps.flagForDownload(userId, changed),
  ]);
  for (const { id, timestamp } of timeStamps) listedStamps.note(customer, id, timestamp);
  return timeStamps.map(({ id }) => Number(id));
}
