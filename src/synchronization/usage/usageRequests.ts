/**
 * Sends the usage lines of a case to the server, in batches of at most 5000 lines. The first batch replaces the usage
 * on the server. All further batches add lines.
 */
import { STATUS_CODE } from '../../core/enums.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { pause } from '../../core/pause.ts';
import type { Reply } from '../../core/requests.ts';
import { plain } from '../../database/usage/alikeUnits.ts';
import type { UsageRow } from '../../database/usage/usageReads.ts';
import { methods } from '../methods.ts';
import type { SendingSession } from '../sendingSession.ts';

export const usageBatchSize = 5000;

const mostSends = 26;
/** The pause before a batch is sent again, in milliseconds per line. The server may be busy with the first request. */
const firstPause = 1500;

interface UsageReply {
  readonly errorCode?: string | number | null;
  readonly errorMessage?: string | null;
  readonly usageTimestamp?: string | null;
}

const orNone = (value: unknown) => Number(value) || '';
const orZero = (value: unknown) => value || 0;

export function packUsage(rows: readonly UsageRow[]): string[] {
  return rows
    .filter(({ quantity }) => quantity > 0)
    .map((row, index) =>
      [
        index + 1,
        plain(row.catalog),
        plain(row.lotCode),
        row.usageTypeId === 3 ? '' : orNone(row.kitItemId),
        orZero(row.shipTo),
        orZero(row.inventoryLoc),
        orZero(row.unitListPrice),
        orZero(row.unitActualPrice),
        row.priceException === null || String(row.priceException) === 'null' ? 0 : row.priceException,
        plain(row.notes),
        orNone(row.replShipMethod),
        row.rfid ?? '',
        orNone(row.usageItemId),
        orNone(row.usageTypeId),
        row.quantity,
      ].join('||'),
    );
}

/** Sends a batch, and sends it again if the request fails. The server recognises a batch that it has already stored. */
async function sendBatch(
  { customer, sessionId, signal }: SendingSession,
  caseId: number,
  usageTimestamp: string,
  batch: { readonly lines: readonly string[]; readonly number: number; readonly lineCount: number },
): Promise<{ readonly answer: Reply; readonly sends: number }> {
  const values = {
    customer,
    sessionId,
    caseId,
    usageTimestamp,
    usageItems: batch.lines,
    requestNum: batch.number,
    signal,
  };
  for (let sends = 1; ; sends++) {
    const answer = await methods.updateCaseUsageItemsV2(values);
    if (answer.status === STATUS_CODE.OK || sends === mostSends || signal?.aborted) return { answer, sends };
    if (sends === 1) await pause(firstPause * batch.lineCount, signal);
  }
}

/** Returns the new time stamp of the usage. In some replies, the field `errorMessage` contains the time stamp. */
function newTimestamp({ usageTimestamp, errorMessage }: UsageReply): string {
  return String(usageTimestamp || (/^\d+(\.\d+)?$/.test(errorMessage ?? '') ? errorMessage : ''));
}

export interface SentLines {
  readonly accepted: readonly UsageReply[];
  readonly timestamp: string;
  /** The reply to the last batch, if the server has refused it. */
  readonly refused?: UsageReply;
  /** Set if the last request got no answer. */
  readonly failed?: Reply;
  /** How many times the last batch was sent. */
  readonly sends: number;
}

/** Stops after a batch that the server has refused or not answered. */
export async function sendLines(
  session: SendingSession,
  caseId: number,
  knownTimestamp: string,
  lines: readonly string[],
): Promise<SentLines> {
  const accepted: UsageReply[] = [];
  let timestamp = knownTimestamp;
  for (let number = 1; ; number++) {
    const end = number * usageBatchSize;
    const batch = { lines: lines.slice(end - usageBatchSize, end), number, lineCount: lines.length };
    const { answer, sends } = await sendBatch(session, caseId, timestamp, batch);
    if (answer.status !== STATUS_CODE.OK) return { accepted, timestamp, failed: answer, sends };
    const reply = answer.data as UsageReply;
    if (String(reply.errorCode) !== '0') return { accepted, timestamp, refused: reply, sends };
    accepted.push(reply);
    timestamp = newTimestamp(reply);
    if (end >= lines.length) return { accepted, timestamp, sends };
  }
}

/** The cause of the error if the server has a newer version of the usage. `isOvertaken`: see `findUnanswered`. */
export class UsageConflict extends Error {
  constructor(readonly isOvertaken: boolean | undefined) {
    super();
  }
}

/**
 * Returns the error for a batch that the server has refused. `isSameSession`: true if all unanswered uploads were sent
 * in the current session. The server would then accept a repeated upload, so a refusal means that somebody else has
 * changed the usage. `sends`: how many times the batch was sent.
 */
export function refusalError(
  { errorCode, errorMessage }: UsageReply,
  sends: number,
  isSameSession: boolean,
): NumberedError {
  const isConflict = String(errorCode) === '1';
  const options = isConflict
    ? { cause: new UsageConflict(sends === 1 && (isSameSession || undefined)) }
    : undefined;
  if (sends === 2 && !isConflict) {
    return new NumberedError(1067, `${message('msgErrorUsageNotSaved')} ${errorMessage ?? ''}`);
  }
  const text = message('msgErrorOccurredSavingUsageItem');
  return new NumberedError(sends === 2 ? 1066 : 2199, text, options);
}
