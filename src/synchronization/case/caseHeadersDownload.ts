/**
 * Downloads the case headers. Cases with a new time stamp are flagged for download, and `caseDetailService` then
 * downloads them in full.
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
  /** The time of the last change by the server's clock, for example "2030||01||15||08||30||00". */
  readonly timestamp: string;
}

export interface HeaderReply extends HeaderValues {
  readonly procDateTime: string;
  readonly physicianName?: string | null;
}

type Service = 'getCaseTimestamps' | 'getCaseHeadersSchedule';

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

/**
 * Returns the ids of the sales representatives whose cases are requested. For the server, -1 means the cases that the
 * user attends for other representatives, -3 means these cases and the user's own cases, and 0 means all cases.
 */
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
 * Returns the headers of cases that have no full row on this device (`fresh`), and the ids of changed cases
 * (`changed`). The header of a changed case is stored later, with its full row.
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
 * Downloads and stores the case headers of the given days, or of the days in the user's preferences. Returns the ids of
 * all cases that the server lists. `salesRepId`: a representative whose cases are requested instead of the user's own.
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
  // Ignore entries without a valid id. If the returned list is empty, the callers delete no cases.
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
