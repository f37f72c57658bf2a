/**
 * Lists the cases for which the hospital has not given a PO yet, and sends a PO that the user enters. Some hospitals
 * give one PO for the whole case, others a separate PO to each company whose items were used.
 */
import dayjs from 'dayjs';
import { fieldOfPO, packCompanyPO, readCompanyPOs, readSinglePO } from '../../core/companyPOs.ts';
import { i18nDateFormatDisplayOnly, packDate } from '../../core/dates.ts';
import { failingWith } from '../../core/failures.ts';
import { log } from '../../core/log.ts';
import { within } from '../../core/timeLimit.ts';
import { caseDetailFull } from '../../database/case/caseDetailFull.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import { executeTransaction } from '../../database/commands.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import { currentSession, type Session } from '../../database/session/currentSession.ts';
import { settings } from '../../database/settings/settings.ts';
import { requestCase } from '../../synchronization/case/requestCase.ts';
import { requestData } from '../../synchronization/download.ts';
import { refuseReport } from './refuseReport.ts';

/** The report by case also has an amount, the report by order has an order and a company. */
interface ReportedPO {
  readonly caseId: number;
  readonly surgeryDate: string | null;
  readonly hospitalName: string | null;
  /** A text that contains the id of the status. */
  readonly caseStatusId: string | null;
  readonly branchName: string | null;
  readonly dollarValue?: number | string;
  readonly currencyCodes?: string;
  readonly orderId?: number;
  readonly businessUnitId?: number;
}

export interface OpenPO extends ReportedPO {
  readonly statusId: number;
  readonly surgeryDay: string;
  /** Empty in the report by case, and for a company that the device does not know. */
  readonly companyName: string;
}

export type POReport = 'byCase' | 'byOrder';

const services = {
  byCase: { report: 'getCasePOReport', update: 'updateCasePO' },
  byOrder: { report: 'getCasePOReportByOrder', update: 'updateCasePOByOrder' },
} as const;

async function findCompanyNames(rows: readonly ReportedPO[]): Promise<Map<number | undefined, string>> {
  const { userId } = currentSession.select();
  const ids = [...new Set(rows.map(({ businessUnitId }) => businessUnitId))];
  const names = ids.map(async (id) => {
    const [company] = id === undefined ? [] : await settings.selectCompanyNameById(userId, id);
    return [id, company?.companyName ?? ''] as const;
  });
  return new Map(await Promise.all(names));
}

function surgeryDay(date: string | null): string {
  const day = dayjs(date);
  return day.isValid() ? day.format(i18nDateFormatDisplayOnly()) : '';
}

/** Returns a row for each missing PO of the surgeries from `starts` to `ends`, for example "2030-05-31". */
export async function casePOReportRequest(kind: POReport, starts: string, ends: string): Promise<OpenPO[]> {
  const { customer, sessionId, userId } = currentSession.select();
  const rows = await failingWith([2085, 'msgErrorCaseDetailLoad'], async () => {
    const reply = await requestData<ReportedPO[]>(services[kind].report, {
      customer,
      sessionId,
      salesRepId: userId,
      startDate: packDate(starts, 'day'),
      endDate: packDate(ends, 'day'),
      numRecords: 999,
      requestNum: 0,
    });
    refuseReport(reply, 2083);
    if (!Array.isArray(reply)) throw new Error('The report is no list.');
    return reply;
  });
  const companyNames = await findCompanyNames(rows).catch(log);
  return rows.map((row) => ({
    ...row,
    statusId: Number(/\d+/.exec(row.caseStatusId ?? '')?.[0]),
    surgeryDay: surgeryDay(row.surgeryDate),
    companyName: companyNames?.get(row.businessUnitId) ?? '',
  }));
}

interface Entry {
  readonly session: Session;
  readonly kind: POReport;
  readonly row: OpenPO;
  readonly po: string;
  /** The PO that was stored on the device when the user entered `po`. */
  readonly before: string;
}

/** The user's last entry for each case, or for each company in a case. */
const lastEntries = new Map<string, Entry>();

/** Returns "" if the device does not have the PO or the case. */
async function readStoredPO({ customer, userId }: Session, kind: POReport, row: OpenPO): Promise<string> {
  requireOpen(customer);
  const po = (await caseDetailFull.selectUnConfirmed(userId, row.caseId))?.po ?? '';
  if (kind === 'byCase') return po;
  return readCompanyPOs(po).find(({ companyId }) => companyId === String(row.businessUnitId))?.po ?? '';
}

/** Returns the newest PO that the user has entered after `entry`, in the report or in the case itself. */
async function findNewer(key: string, entry: Entry): Promise<Entry | undefined> {
  const last = lastEntries.get(key);
  if (last && last !== entry) return last;
  const po = await readStoredPO(entry.session, entry.kind, entry.row);
  if (['', entry.before, entry.po].includes(po)) return undefined;
  const inCase = { ...entry, po, before: po };
  lastEntries.set(key, inCase);
  return inCase;
}

const notStored = [1078, 'msgErrorCaseNotSavedLocal'] as const;

async function send(key: string, entry: Entry): Promise<boolean> {
  const { kind, row, po } = entry;
  const { customer, sessionId, userId } = entry.session;
  const { caseId, businessUnitId } = row;
  const companyId = String(businessUnitId);
  const reply = await requestData<{ responseCode?: string }>(services[kind].update, {
    customer,
    sessionId,
    caseId,
    salesRepId: userId,
    po: kind === 'byCase' ? po : `${companyId}||${po}`,
  }).catch(log);
  const newer = await failingWith(notStored, () => findNewer(key, entry));
  if (newer) {
    // The older PO may have reached the server last. Send the newer PO again, so that the server keeps it.
    await send(key, newer);
    return false;
  }
  if (reply?.responseCode !== '0') return false;
  await failingWith(notStored, () =>
    executeTransaction('customer', () => {
      requireOpen(customer);
      return [
        ...(kind === 'byCase'
          ? caseDetailFull.steps.updatePO(userId, caseId, po)
          : caseDetailFull.steps.updatePOByOrder(userId, caseId, companyId, packCompanyPO(companyId, po))),
        ...caseHeaders.steps.keepNoSave(userId, caseId, kind === 'byCase' ? 'po' : fieldOfPO(companyId)),
      ];
    }),
  );
  return true;
}

const keyOf = ({ customer, userId }: Session, kind: POReport, { caseId, businessUnitId }: OpenPO) =>
  [customer, userId, kind, caseId, businessUnitId].join('/');

/** Milliseconds. The replaced PO is only needed for a message, so the search must be short. */
const patience = 10_000;

/**
 * If somebody else has entered a PO since the report was loaded, returns that PO, because `po` will replace it.
 * Otherwise returns "".
 */
export async function findReplacedPO(kind: POReport, row: OpenPO, po: string): Promise<string> {
  const session = currentSession.select();
  const reply = await within(patience, requestCase(session, row.caseId)).catch(log);
  const order = reply?.caseOrderPOWS.find(({ businessUnitId }) => businessUnitId === row.businessUnitId);
  const present = readSinglePO((kind === 'byCase' ? reply?.caseServiceEntityWS.po : order?.poNumber) ?? '');
  // Do not report a PO that the user has sent earlier without getting the server's answer.
  const own = ['', 'null', po, lastEntries.get(keyOf(session, kind, row))?.po];
  return own.includes(present) ? '' : present;
}

/**
 * Returns false if the server has not accepted the PO, or if the user has entered another PO in the meantime. Also
 * stores an accepted PO on the device, because the next upload of an unsent case could otherwise send an older PO.
 */
export async function updateCasePO(kind: POReport, row: OpenPO, po: string): Promise<boolean> {
  const session = currentSession.select();
  const key = keyOf(session, kind, row);
  const entry = { session, kind, row, po, before: await readStoredPO(session, kind, row) };
  lastEntries.set(key, entry);
  return send(key, entry);
}
