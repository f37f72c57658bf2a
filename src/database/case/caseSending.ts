/**
 * Stores how far the sending of a case has come, because the app may be closed at any point:
 *
 * - `updateDetail` of the header row is 2 while the case is being sent. Every change of the case resets this value to
 *   0. If the value is not 2 at the end of the send, the mark "*" stays, so that the next send contains the later
 *   change.
 * - `noSave` of the full row contains what was sent, until the server answers. Without an answer, the next send first
 *   finds out whether the server has the case.
 *
 * `test/logic/caseSend.test.ts` closes the app at every step, and `caseWalk.test.ts` combines these steps with random
 * events.
 */
import type { Id } from '../../core/id.ts';
import { executeReader, inTurn, runTransaction } from '../commands.ts';
import { callEngine } from '../connection.ts';
import { requireOpen } from '../customerDatabase.ts';
import type { Steps } from '../steps.ts';
import { caseTables, upperBorderId } from '../unsentCases.ts';
import { caseDetailFull } from './caseDetailFull.ts';
import { caseHeaders } from './caseHeaders.ts';
import { type KnownValues, unsentFields } from './unsentFields.ts';

/**
 * The values with which a case was sent. If the answer is lost, the app searches the server for a case with these
 * values.
 */
export interface SentCase {
  readonly salesRepID: Id | null;
  readonly hospitalID: Id | null;
  readonly physicianID: Id | null;
  readonly physicianName: string | null;
  readonly procTypeID: Id | null;
  readonly procDateTime: string | null;
  readonly notes: string;
  /** The person who signed for the hospital. Missing if an earlier version of the app has sent the case. */
  readonly signer?: string | null;
  /** The patient, the requested product systems and the requested items, packed as one text. */
  readonly patient: string;
  /**
   * The ids of cases on the server that are certainly not this case: the server had them before this case was sent, or
   * the device knows them as other cases.
   */
  readonly others: readonly number[];
  /**
   * The time, in milliseconds, at which the request ended without an answer. Undefined while the request is running.
   */
  readonly endedAt?: number;
  /** True if the case was only sent for a kit check. */
  readonly isForCheck?: boolean;
}

/** Selects the cases whose last send got no answer. `known`: the server's cases that the device has in full. */
const unanswered = `
  SELECT id, noSave AS sent, (
    SELECT json_group_array(known.id) FROM caseDetailFull known
    WHERE known.userId = ?1 AND known.id >= ${upperBorderId}) AS known
  FROM caseDetailFull WHERE userId = ?1 AND noSave <> ''`;

interface Unanswered {
  readonly id: number;
  readonly sent: string;
  readonly known: string;
}

/**
 * An earlier app version has not stored `patient` and `others`. A `SentCase` with an empty `patient` never matches a
 * case on the server.
 */
function readSent({ id, sent, known }: Unanswered): SentCase & { readonly id: number } {
  const { others = [], ...values } = JSON.parse(sent);
  return { patient: '', ...values, id, others: [...others, ...JSON.parse(known)] };
}

const isBeingSent = "userId = ?1 AND id = ?2 AND noSave IS '*' AND updateDetail = 2";

/**
 * The tables in which the device's own rows replace the downloaded rows when a new case gets its server id. Otherwise
 * the case could, for example, contain each used unit twice.
 */
const ownLists = [
  'usage',
  'unchangedUsage',
  'removedUsage',
  'caseInventoryItems',
  'caseItemPriceUsage',
] as const;

/**
 * Returns the manufacturer's number of a case whose id has changed. A number that was equal to the former id becomes
 * the new id.
 */
export const followNumber = <Text extends string | null>(
  manufacturerNumber: Text,
  formerId: Id,
  caseId: Id,
) => (manufacturerNumber === String(formerId) ? String(caseId) : manufacturerNumber);

/** Changes the local id of a new case to its server id, in all tables. */
function moveCase(userId: Id, localId: Id, serverId: Id): Steps {
  const manufacturerCase = (table: 'caseHeaders' | 'caseDetailFull') => ({
    sql: `
      UPDATE ${table} SET manufacturerCaseNamedValue = ?
      WHERE userId = ? AND id = ? AND manufacturerCaseNamedValue = ?`,
    values: [String(serverId), userId, serverId, String(localId)],
  });
  return [
    ...ownLists.map((table) => ({
      sql: `DELETE FROM ${table} WHERE userId = ? AND caseId = ?`,
      values: [userId, serverId],
    })),
    ...Object.entries(caseTables).map(([table, column]) => ({
      sql: `UPDATE OR REPLACE ${table} SET ${column} = ? WHERE userId = ? AND ${column} = ?`,
      values: [serverId, userId, localId],
    })),
    manufacturerCase('caseHeaders'),
    manufacturerCase('caseDetailFull'),
  ];
}

function setSent(userId: Id, caseId: Id, sent: SentCase | undefined): Steps {
  const sql = 'UPDATE caseDetailFull SET noSave = ? WHERE userId = ? AND id = ?';
  return [{ sql, values: [sent ? JSON.stringify(sent) : '', userId, caseId] }];
}

/**
 * Adds the id of an accepted case to the list `others` of each new case whose upload got no answer. A later search for
 * these new cases then ignores the accepted case.
 */
function noteOther(userId: Id, caseId: number): Steps {
  const sql = `
    UPDATE caseDetailFull SET noSave = json_set(noSave, '$.others[#]', ?1)
    WHERE userId = ?2 AND id < ${upperBorderId} AND noSave <> ''`;
  return [{ sql, values: [caseId, userId] }];
}

/** Deletes the note that was sent, so that the next send does not add the note again. A newer note is kept. */
function removeSentNotes(userId: Id, caseId: Id, notes: string): Steps {
  return ['caseHeaders', 'caseDetailFull'].map((table) => ({
    sql: `UPDATE ${table} SET notes = '' WHERE userId = ? AND id = ? AND notes = ?`,
    values: [userId, caseId, notes],
  }));
}

export interface AcceptedCase {
  /** The id with which the case was sent. */
  readonly formerId: Id;
  readonly caseId: number;
  /** The note that was sent with the case. */
  readonly notes: string;
  /** The physician's former and new id, if the server did not know the physician before. */
  readonly physician?: { readonly formerId: Id | null; readonly id: Id } | undefined;
}

export const caseSending = {
  /**
   * Returns false if there is nothing to send. Call this before reading the case that will be sent, because `end` only
   * notices later changes.
   */
  async begin(customer: string, userId: Id, caseId: Id): Promise<boolean> {
    return inTurn('customer', async () => {
      requireOpen(customer);
      const sql = `
        UPDATE caseHeaders SET noSave = '*', updateDetail = 2
        WHERE userId = ? AND id = ? AND (noSave IS '*' OR id < ${upperBorderId})`;
      const isUnsent = (await callEngine('run', 'customer', sql, [userId, caseId])).rowsAffected > 0;
      if (isUnsent && Number(caseId) < upperBorderId) {
        await runTransaction('customer', unsentFields.steps.beginPosting(userId, caseId));
      }
      return isUnsent;
    });
  },

  /** Returns what was sent if the server has not answered the last send of the case. Otherwise returns undefined. */
  async selectSent(userId: Id, caseId: Id): Promise<SentCase | undefined> {
    const [row] = await executeReader<Unanswered>('customer', `${unanswered} AND id = ?2`, [userId, caseId]);
    return row && readSent(row);
  },

  /**
   * Returns the sent values of each new case whose upload got no answer. The server may have these cases under other
   * ids.
   */
  async selectSentNewCases(userId: Id): Promise<(SentCase & { readonly id: number })[]> {
    const sql = `${unanswered} AND id < ${upperBorderId}`;
    return (await executeReader<Unanswered>('customer', sql, [userId])).map(readSent);
  },

  /**
   * Call this before a send, with the values that will be sent (`sent`). If the server refuses the case, call this
   * again, with `undefined` for `sent`. `known`: the values that are expected on the server from now on. `notices`:
   * messages that the user must read after the send.
   */
  async noteSent(
    customer: string,
    userId: Id,
    caseId: Id,
    sent: SentCase | undefined,
    known: KnownValues,
    notices: readonly string[] = [],
  ): Promise<void> {
    await inTurn('customer', async () => {
      requireOpen(customer);
      await runTransaction('customer', [
        ...setSent(userId, caseId, sent),
        ...unsentFields.steps.setKnown(userId, caseId, known),
        ...unsentFields.steps.keepNotices(userId, caseId, notices),
      ]);
    });
  },

  /** Call this if a case on the server is certainly not the copy of any new case whose upload got no answer. */
  async noteOther(customer: string, userId: Id, caseId: number): Promise<void> {
    await inTurn('customer', async () => {
      requireOpen(customer);
      await runTransaction('customer', noteOther(userId, caseId));
    });
  },

  /** Stores the time at which a request ended without an answer. */
  async noteEnd(customer: string, userId: Id, caseId: Id, endedAt: number): Promise<void> {
    await inTurn('customer', async () => {
      requireOpen(customer);
      const sql = `
        UPDATE caseDetailFull SET noSave = json_set(noSave, '$.endedAt', ?)
        WHERE userId = ? AND id = ? AND noSave <> ''`;
      await runTransaction('customer', [{ sql, values: [endedAt, userId, caseId] }]);
    });
  },

  /**
   * Called when the server has accepted the case. Replaces the former ids of the case and of its physician with the
   * server's ids, and deletes the sent values. `steps` run in the same transaction. `onStored` must give the open case
   * its new id. It is called before any other database call, because that call might use the former id.
   */
  async accept(
    customer: string,
    userId: Id,
    accepted: AcceptedCase,
    steps: Steps,
    onStored: () => void,
  ): Promise<void> {
    const { formerId, caseId, notes, physician } = accepted;
    await inTurn('customer', async () => {
      requireOpen(customer);
      await runTransaction('customer', [
        ...(Number(formerId) === caseId ? [] : moveCase(userId, formerId, caseId)),
        ...noteOther(userId, caseId),
        ...setSent(userId, caseId, undefined),
        ...removeSentNotes(userId, caseId, notes),
        ...(physician
          ? [
              ...caseHeaders.steps.updatePhysicianId(userId, physician.id, physician.formerId ?? ''),
              ...caseDetailFull.steps.updatePhysicianId(userId, physician.id, physician.formerId ?? ''),
            ]
          : []),
        ...steps,
      ]);
      onStored();
    });
  },

  /** Runs the steps, unless the case was changed after `begin`. Returns true if the steps have run. */
  async end(customer: string, userId: Id, caseId: Id, steps: Steps): Promise<boolean> {
    return inTurn('customer', async () => {
      requireOpen(customer);
      const sql = `SELECT 1 FROM caseHeaders WHERE ${isBeingSent}`;
      const { rows } = await callEngine('run', 'customer', sql, [userId, caseId]);
      if (rows.length > 0) await runTransaction('customer', steps);
      return rows.length > 0;
    });
  },
};
