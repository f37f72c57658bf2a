/**
 * The version before this one put aside what a user had removed or changed of the used units, or signed for, when he was
 * interrupted. Nothing waits like that any more, so its user reads what it was. This can go when no phone has that version.
 */
import { label } from '../core/labels.ts';
import { message } from '../core/messages.ts';
import { callEngine } from './connection.ts';

const unit = "SELECT *, catalog || ifnull(', ' || lotCode, '') || ': ' || ?2 AS line FROM heldUsage";

/** What is named, with its table and the key of the word that stands beside it. */
const waiting = [
  ['heldUsage', 'lbl_removed', `${unit} WHERE wish IS NULL`],
  ['heldUsage', 'lbl_changed', `${unit} WHERE wish IS NOT NULL`],
  [
    'unsavedSignatures',
    'a_signature',
    "SELECT *, ?2 || ': ' || name AS line FROM unsavedSignatures WHERE name IS NOT NULL",
  ],
] as const;

/** `tables`: those of that version. */
export async function nameFormerUsage(tables: readonly unknown[]): Promise<void> {
  for (const [table, key, lines] of waiting) {
    if (!tables.includes(table)) continue;
    const sql = `
      INSERT INTO unreadNotices (userId, caseId, text)
      SELECT userId, caseId, replace(?1, '{0}', group_concat(line, char(10))) FROM (${lines}) GROUP BY userId, caseId`;
    await callEngine('run', 'customer', sql, [message('msgEntriesDropped', '{0}'), label(key)]);
  }
}
