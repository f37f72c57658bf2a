/**
 * The version before this one put aside what a user had removed or changed of the used units, or signed for, when he was
 * interrupted. Nothing waits like that any more, so its user reads what it was. This can go when no phone has that version.
 */
import { label } from '../core/labels.ts';
import { message } from '../core/messages.ts';
import { callEngine } from './connection.ts';

/** By their tables, with the key of the word that stands beside what is named. */
const waiting = {
  heldUsage: [
    'lbl_removed',
    "SELECT *, catalog || ifnull(', ' || lotCode, '') || iif(wish IS NULL, ': ' || ?2, '') AS line FROM heldUsage",
  ],
  unsavedSignatures: [
    'a_signature',
    "SELECT *, ?2 || ': ' || name AS line FROM unsavedSignatures WHERE name IS NOT NULL",
  ],
} as const;

/** `tables`: those of that version. */
export async function nameFormerUsage(tables: readonly unknown[]): Promise<void> {
  for (const [table, [key, lines]] of Object.entries(waiting)) {
    if (!tables.includes(table)) continue;
    const sql = `
      INSERT INTO unreadNotices (userId, caseId, text)
      SELECT userId, caseId, replace(?1, '{0}', group_concat(line, char(10))) FROM (${lines}) GROUP BY userId, caseId`;
    await callEngine('run', 'customer', sql, [message('msgEntriesDropped', '{0}'), label(key)]);
  }
}
