/**
 * The fields of a case that the user has changed since the server last accepted it. Only these fields are sent, because
 * the office may have changed the other fields. Most fields have the name of their column.
 */
import type { Id } from '../../core/id.ts';
import type { SqlValue } from '../commands.ts';
import { executeReader } from '../commands.ts';
import { idList } from '../idList.ts';
import { type Steps, tableChanges } from '../steps.ts';

/** The fields that are sent in separate requests after the case itself. */
export const sentAfterPosting: readonly string[] = [
  'isRevisionSurgery',
  'manufacturerRevisionId',
  'manufacturerCaseNamedValue',
  'shippingInstructions',
];

/** The row with this name contains notices for the user, not a changed field. */
const noticesField = 'notices';

const insert = `
  INSERT OR IGNORE INTO unsentFields (userId, caseId, field) SELECT ?1, ?2, value FROM json_each(?3)`;

const asText = (value: SqlValue | undefined) => String(value ?? '');

export type IsUnsent = (field: string) => boolean;

/**
 * For each field, the values that are expected on the server: the value before the user's change, and all values that
 * were sent since.
 */
export type KnownValues = ReadonlyMap<string, readonly string[]>;

const changes = tableChanges({
  /**
   * Records which fields the user has changed. `former`: the values before the change. If a field is already recorded,
   * the value before its first change is kept.
   */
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
   * Stores messages that the user must read after the send. If the send is interrupted, the next send may not produce
   * these messages again.
   */
  keepNotices: (userId: Id, caseId: Id, notices: readonly string[]): Steps =>
    notices.map((notice) => ({
      sql: `
        INSERT INTO unsentFields (userId, caseId, field, known) VALUES (?1, ?2, '${noticesField}', json_array(?3))
        ON CONFLICT DO UPDATE SET known = json_insert(known, '$[#]', ?3)
        WHERE ?3 NOT IN (SELECT value FROM json_each(known))`,
      values: [userId, caseId, notice],
    })),

  /** Records that these fields must be sent, but only if the case has the mark "*". */
  addToMarked: (userId: Id, caseId: Id, fields: readonly string[]): Steps => [
    {
      sql: `${insert} WHERE EXISTS (SELECT 1 FROM caseHeaders WHERE userId = ?1 AND id = ?2 AND noSave IS '*')`,
      values: [userId, caseId, idList(fields)],
    },
  ],

  /**
   * Adds a row without a field name when a case gets the mark "*". A marked case without any row was stored by an
   * earlier app version, which did not record the changed fields. All fields of such a case are sent.
   */
  begin: (userId: Id, caseId: Id): Steps => [
    {
      sql: "INSERT OR IGNORE INTO unsentFields (userId, caseId, field) VALUES (?, ?, '')",
      values: [userId, caseId],
    },
  ],

  /**
   * Begins the first upload of a new case, which sends all fields except those in `sentAfterPosting`. Only the fields
   * in `sentAfterPosting` stay recorded as unsent. If an earlier upload got no answer, the user's changed fields also
   * stay recorded, because the server may have their older values.
   */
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

  /**
   * Returns the changed fields with the values that are expected on the server. Leaves out fields without such values.
   */
  async selectKnown(userId: Id, caseId: Id): Promise<KnownValues> {
    const sql = `
      SELECT field, known FROM unsentFields
      WHERE userId = ? AND caseId = ? AND field <> '${noticesField}' AND known IS NOT NULL`;
    const rows = await executeReader<{ field: string; known: string }>('customer', sql, [userId, caseId]);
    return new Map(rows.map(({ field, known }) => [field, JSON.parse(known)]));
  },

  /** Returns the stored notices and deletes them. The caller must show them to the user. */
  async takeNotices(userId: Id, caseId: Id): Promise<readonly string[]> {
    const sql = 'SELECT known FROM unsentFields WHERE userId = ? AND caseId = ? AND field = ?';
    const [row] = await executeReader<{ known: string }>('customer', sql, [userId, caseId, noticesField]);
    if (row) await changes.remove(userId, caseId, noticesField);
    return row ? JSON.parse(row.known) : [];
  },
};
