/**
 * The download of the case headers. The server's time stamps say which cases are new to the device or have changed;
 * those are flagged, and `caseDetailService` then fetches them whole.
 */
import type { ConfigType } from 'dayjs';
import { convertToServerTimeZone, packDate, unpackDate } from '../../core/dates.ts';
import type { Id } from '../../core/id.ts';
import type { HeaderValues } from '../../database/case/caseHeaderRows.ts';
import { caseHeaders as table } from '../../database/case/caseHeaders.ts';
import { reportNumbers, reportTexts } from '../../database/case/caseRecords.ts';
import { caseSending } from '../../database/case/caseSending.ts';
import { executeTransaction } from '../../database/commands.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import { salesReps } from '../../database/lists/salesReps.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import type { Preferences } from '../../database/session/setUp.ts';
import {
  type CaseSyncState,
  type ChangedHeader,
  caseSyncStates,
} from '../../database/sync/caseSyncStates.ts';
import { requestList } from '../download.ts';
import { caseWindow } from './caseWindow.ts';
import { isSameCase } from './lostAnswer.ts';

interface TimeStamp {
  readonly id: Id;
  /** When the case last changed, on the server's clock, packed. */
  readonly timestamp: string;
}

export interface HeaderReply extends HeaderValues {
  readonly procDateTime: string;
  readonly physicianName?: string | null;
}

type Service = 'getCaseTimestamps' | 'getCaseHeadersSchedule';

/** Asks for one representative after the other. */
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

/** The server has an id of its own for the cases that the user covers, and for those together with his own. */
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

const time = (packed: string) => unpackDate(packed)?.valueOf() ?? 0;

/** Which headers are new to the device, and which cases it knows must be downloaded again. */
export function compareHeaders(
  timeStamps: readonly TimeStamp[],
  headers: readonly HeaderReply[],
  states: readonly CaseSyncState[],
  timeZone: string,
) {
  const headersById = new Map(headers.map((header) => [Number(header.id), header]));
  const statesById = new Map(states.map((state) => [state.id, state]));
  const aheadOfServer = Date.now() - convertToServerTimeZone(timeZone).valueOf();
  const fresh: HeaderValues[] = [];
  const changed: ChangedHeader[] = [];
  for (const [id, timestamp] of new Map(timeStamps.map((entry) => [Number(entry.id), entry.timestamp]))) {
    const header = headersById.get(id);
    const state = statesById.get(id);
    if (!header?.branchId || state?.isUnsent) continue;
    if (!state?.modifiedDate) {
      const modifiedDate = timestamp || header.modifiedDate;
      fresh.push({ ...missingFields, ...header, modifiedDate, updateDetail: 1 });
      continue;
    }
    const serverTime = time(timestamp);
    const knownTime = time(state.modifiedDate);
    // After an upload the header may have the server's time already, and the full row still the device's values.
    const fullRowTime = (state.fullRowTime ?? 0) - aheadOfServer;
    const isCurrent = serverTime < knownTime || (serverTime === knownTime && knownTime <= fullRowTime);
    if (isCurrent && state.fullRowTime !== null && !state.updateDetail) continue;
    // A case saved here has the device's time. If that is ahead, the server's next changes would count as old.
    const modifiedDate = timestamp || state.modifiedDate;
    changed.push({ id, modifiedDate, procDateTime: header.procDateTime });
  }
  return { fresh, changed };
}

/**
 * Resolves with the ids of all cases that the server has for the scope and the days; without days, for those of the
 * preferences. `salesRepId` asks for another representative's cases in place of the user's own.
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
  const timeStamps = await getCaseTimestampsData(customer, sessionId, salesRepIds, ...range);
  if (timeStamps.length === 0) return [];
  const headers = await requestForReps<HeaderReply>(
    'getCaseHeadersSchedule',
    customer,
    sessionId,
    salesRepIds,
    range,
  );
  const states = await caseSyncStates.select(userId);
  const { fresh, changed } = compareHeaders(timeStamps, headers, states, currentSession.select().timeZone);
  // The server's copy of a case whose own upload was never answered. The next upload finds it there.
  const sent = await caseSending.selectSentNewCases(userId);
  const unknown = fresh.filter((header) => !sent.some((one) => isSameCase(one, header)));
  requireOpen(customer);
  await executeTransaction('customer', [
    ...table.steps.saveMultiple(userId, unknown),
    ...caseSyncStates.steps.saveChanges(userId, changed),
  ]);
  return timeStamps.map(({ id }) => Number(id));
}

/** Takes over the server's time of a change that the device has just sent. */
export async function updateCaseModifiedDate(caseId: Id): Promise<void> {
  const { customer, userId, sessionId } = currentSession.select();
  const [header] = await table.select(userId, caseId);
  if (!header) return;
  const { salesRepID, procDateTime } = header;
  const surgeryTime = procDateTime ?? '';
  const stamps = await getCaseTimestampsData(
    customer,
    sessionId,
    [salesRepID ?? ''],
    surgeryTime,
    surgeryTime,
  );
  const found = stamps.find(({ id }) => Number(id) === Number(caseId));
  if (!found) return;
  requireOpen(customer);
  await table.updateModfiedDate(userId, caseId, found.timestamp);
}
