/**
 * How far the sending of a case has come. The app may be closed at any point of it, and the Open PO Report may enter a PO
 * in the case, so both show in the tables:
 *
 * - While a case is on its way, its header has 2 as `updateDetail`. Every change marks the header "*" anew, and with
 *   that sets 0. So the mark of a case that was changed meanwhile is never taken away.
 * - `noSave` of the full row, which has no other use, keeps what was sent until its answer is there. If that never
 *   comes, the next send first finds out what the server has made of it.
 *
 * `test/logic/caseSend.test.ts` closes the app at every step, and `caseWalk.test.ts` beside it goes at random through
 * everything that can happen meanwhile.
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

/** By these the server's cases show what became of a new one; a note must not be sent twice. */
export interface SentCase {
  readonly salesRepID: Id | null;
  readonly hospitalID: Id | null;
  readonly physicianID: Id | null;
  readonly physicianName: string | null;
  readonly procTypeID: Id | null;
  readonly procDateTime: string | null;
  readonly notes: string;
  /** Who has signed for the customer; an earlier version of the app did not note that. */
  readonly signer?: string | null;
  /** The patient with all that is asked for. */
  readonly patient: string;
  /** Cases that were there before at the same time, or that the server has for other postings. */
  readonly others: readonly number[];
  /** By the device's clock, in milliseconds; nothing while the request is under way. */
  readonly endedAt?: number;
}

/** An earlier version of the app noted neither patient nor other cases: then no case of the server's is this one. */
const readSent = (text: string): SentCase => ({ patient: '', others: [], ...JSON.parse(text) });

const isOnItsWay = "userId = ?1 AND id = ?2 AND noSave IS '*' AND updateDetail = 2";

/** Of these the server's copy of a new case gives way, as it has them from this device. */
const ownLists = [
  'usage',
  'unchangedUsage',
  'removedUsage',
  'caseInventoryItems',
  'caseItemPriceUsage',
] as const;

/** The case's own number may serve as the manufacturer's, and then changes with it. So in `moveCase`. */
export const followNumber = <Text extends string | null>(
  manufacturerNumber: Text,
  formerId: Id,
  caseId: Id,
) => (manufacturerNumber === String(formerId) ? String(caseId) : manufacturerNumber);

/** Everything that the user has of a case made on the device goes to the number that the server gave it. */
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

/** A case that the server has for one posting is another one than those of all others that are still unanswered. */
function noteOther(userId: Id, caseId: number): Steps {
  const sql = `
    UPDATE caseDetailFull SET noSave = json_set(noSave, '$.others[#]', ?1)
    WHERE userId = ?2 AND id < ${upperBorderId} AND noSave <> ''`;
  return [{ sql, values: [caseId, userId] }];
}

/** The server appends each note that it gets. One that was written meanwhile stays. */
function removeSentNotes(userId: Id, caseId: Id, notes: string): Steps {
  return ['caseHeaders', 'caseDetailFull'].map((table) => ({
    sql: `UPDATE ${table} SET notes = '' WHERE userId = ? AND id = ? AND notes = ?`,
    values: [userId, caseId, notes],
  }));
}

export interface AcceptedCase {
  /** The id under which it was sent. */
  readonly formerId: Id;
  readonly caseId: number;
  /** As they were sent. */
  readonly notes: string;
  /** One whom the server did not know yet has a new id. */
  readonly physician?: { readonly formerId: Id | null; readonly id: Id } | undefined;
}

export const caseSending = {
  /** False when the server has everything of the case. What is read afterwards is what will be sent. */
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

  /** What was sent, and never answered. */
  async selectSent(userId: Id, caseId: Id): Promise<SentCase | undefined> {
    const sql = "SELECT noSave FROM caseDetailFull WHERE userId = ? AND id = ? AND noSave <> ''";
    const [row] = await executeReader<{ noSave: string }>('customer', sql, [userId, caseId]);
    return row && readSent(row.noSave);
  },

  /** The same for all cases that the server may know already, while this device does not know their numbers. */
  async selectSentNewCases(userId: Id): Promise<(SentCase & { readonly id: number })[]> {
    const sql = `SELECT id, noSave FROM caseDetailFull WHERE userId = ? AND id < ${upperBorderId} AND noSave <> ''`;
    const rows = await executeReader<{ id: number; noSave: string }>('customer', sql, [userId]);
    return rows.map(({ id, noSave }) => ({ ...readSent(noSave), id }));
  },

  /** With nothing: the server has answered, and taken over none of it. `known`: what it may have from now on. */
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

  /** The request has ended without an answer. */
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
   * The server has the case: from here on it goes by the server's ids. `onStored` is called before any other change of
   * the database, so that whoever works on the case can follow it.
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
        ...(Number(formerId) === caseId
          ? []
          : [...moveCase(userId, formerId, caseId), ...noteOther(userId, caseId)]),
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

  /** Runs the steps unless the case was changed since `begin`. Resolves with whether they ran. */
  async end(customer: string, userId: Id, caseId: Id, steps: Steps): Promise<boolean> {
    return inTurn('customer', async () => {
      requireOpen(customer);
      const sql = `SELECT 1 FROM caseHeaders WHERE ${isOnItsWay}`;
      const { rows } = await callEngine('run', 'customer', sql, [userId, caseId]);
      if (rows.length > 0) await runTransaction('customer', steps);
      return rows.length > 0;
    });
  },
};
