/**
 * What the user has changed in a case since the server last accepted it. Nothing else is changed on the server by a
 * save: the company may have changed the rest. A field goes by its column, or by the table of its own that it has.
 */
import type { Id } from '../../core/id.ts';
import type { SqlValue } from '../commands.ts';
import { executeReader } from '../commands.ts';
import { idList } from '../idList.ts';
import { type Steps, tableChanges } from '../steps.ts';

/** A case is sent with all of its values but these, which follow in requests of their own. */
export const sentAfterPosting: readonly string[] = [
  'isRevisionSurgery',
  'manufacturerRevisionId',
  'manufacturerCaseNamedValue',
  'shippingInstructions',
];

/** No field of a case has this name. */
const noticesField = 'notices';

const insert = `
  INSERT OR IGNORE INTO unsentFields (userId, caseId, field) SELECT ?1, ?2, value FROM json_each(?3)`;

const asText = (value: SqlValue | undefined) => String(value ?? '');

/** Whether a field is to be sent. */
export type IsUnsent = (field: string) => boolean;

/** By their fields, what the server may have: the value before the first change, and all that were sent since. */
export type KnownValues = ReadonlyMap<string, readonly string[]>;

const changes = tableChanges({
  /** `former`: the values that the user has changed. With a further change the first ones stay. */
  add: (
    userId: Id,
    caseId: Id,
    fields: readonly string[],
    former: Readonly<Record<string, SqlValue | undefined>> = {},
  ): Steps => [
    {
      sql: `
        INSERT OR IGNORE INTO unsentFields (userId, caseId, field, known)
        SELECT ?1, ?2, key, value FROM json_each(?3)`,
      values: [
        userId,
        caseId,
        JSON.stringify(
          Object.fromEntries(
            fields.map((field) => [field, field in former ? JSON.stringify([asText(former[field])]) : null]),
          ),
        ),
      ],
    },
  ],

  setKnown: (userId: Id, caseId: Id, known: KnownValues): Steps => [
    {
      sql: 'UPDATE unsentFields SET known = ? WHERE userId = ? AND caseId = ? AND field = ?',
      data: [...known].map(([field, values]) => ({
        known: JSON.stringify(values),
        userId,
        caseId,
        field,
      })),
      properties: ['known', 'userId', 'caseId', 'field'],
    },
  ],

  /**
   * What the user is to read once the server has the case: by then nothing else may tell it any more, and a send can be broken
   * off and begin anew.
   */
  keepNotices: (userId: Id, caseId: Id, notices: readonly string[]): Steps =>
    notices.map((notice) => ({
      sql: `
        INSERT INTO unsentFields (userId, caseId, field, known) VALUES (?1, ?2, '${noticesField}', json_array(?3))
        ON CONFLICT DO UPDATE SET known = json_insert(known, '$[#]', ?3)
        WHERE ?3 NOT IN (SELECT value FROM json_each(known))`,
      values: [userId, caseId, notice],
    })),

  /** As `add`, only for a case that is to be sent anyway. */
  addToMarked: (userId: Id, caseId: Id, fields: readonly string[]): Steps => [
    {
      sql: `${insert} WHERE EXISTS (SELECT 1 FROM caseHeaders WHERE userId = ?1 AND id = ?2 AND noSave IS '*')`,
      values: [userId, caseId, idList(fields)],
    },
  ],

  /** Together with the mark "*". A marked case without a row comes from a version that noted no fields. */
  begin: (userId: Id, caseId: Id): Steps => [
    {
      sql: "INSERT OR IGNORE INTO unsentFields (userId, caseId, field) VALUES (?, ?, '')",
      values: [userId, caseId],
    },
  ],

  /** From now on the server may have the case as it is. An earlier posting may have arrived as it was then. */
  beginPosting: (userId: Id, caseId: Id): Steps => [
    {
      sql: `
        DELETE FROM unsentFields WHERE userId = ?1 AND caseId = ?2 AND NOT EXISTS (
          SELECT 1 FROM caseDetailFull WHERE userId = ?1 AND id = ?2 AND noSave <> '')`,
      values: [userId, caseId],
    },
    { sql: insert, values: [userId, caseId, idList(sentAfterPosting)] },
  ],

  remove: (userId: Id, caseId: Id, field: string): Steps => [
    {
      sql: 'DELETE FROM unsentFields WHERE userId = ? AND caseId = ? AND field = ?',
      values: [userId, caseId, field],
    },
  ],

  removeByCaseId: (userId: Id, caseId: Id): Steps => [
    { sql: 'DELETE FROM unsentFields WHERE userId = ? AND caseId = ?', values: [userId, caseId] },
  ],
});

export const unsentFields = {
  ...changes,

  async select(userId: Id, caseId: Id): Promise<IsUnsent> {
    const sql = 'SELECT field FROM unsentFields WHERE userId = ? AND caseId = ?';
    const rows = await executeReader<{ field: string }>('customer', sql, [userId, caseId]);
    const fields = new Set(rows.map(({ field }) => field));
    return (field) => fields.size === 0 || fields.has(field);
  },

  /** Without the fields of which no former value was kept. */
  async selectKnown(userId: Id, caseId: Id): Promise<KnownValues> {
    const sql = `
      SELECT field, known FROM unsentFields
      WHERE userId = ? AND caseId = ? AND field <> '${noticesField}' AND known IS NOT NULL`;
    const rows = await executeReader<{ field: string; known: string }>('customer', sql, [userId, caseId]);
    return new Map(rows.map(({ field, known }) => [field, JSON.parse(known)]));
  },

  /** For whoever tells them now. */
  async takeNotices(userId: Id, caseId: Id): Promise<readonly string[]> {
    const sql = 'SELECT known FROM unsentFields WHERE userId = ? AND caseId = ? AND field = ?';
    const [row] = await executeReader<{ known: string }>('customer', sql, [userId, caseId, noticesField]);
    if (row) await changes.remove(userId, caseId, noticesField);
    return row ? JSON.parse(row.known) : [];
  },
};
