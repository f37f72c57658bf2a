/** The preference cards that users want to have made of their cases. They wait until a send of the case has succeeded. */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { type Steps, tableChanges } from '../steps.ts';

export interface PreferenceWish {
  readonly caseId: number;
  /** For the hospital of the case, or for all. */
  readonly createPreference: 'Single' | 'All';
  readonly newPreferenceName: string;
  /** 1 while the server may have made the card, and has not said so. */
  readonly isSent: 0 | 1;
}

const changes = tableChanges({
  /** In the place of the one before, of which a card may be there already when it has the same name. */
  save: (
    userId: Id,
    caseId: Id,
    { createPreference, newPreferenceName }: Pick<PreferenceWish, 'createPreference' | 'newPreferenceName'>,
  ): Steps => [
    {
      sql: `
        INSERT INTO preferenceWishes (userId, caseId, createPreference, newPreferenceName) VALUES (?, ?, ?, ?)
        ON CONFLICT DO UPDATE SET
          isSent = isSent AND newPreferenceName = excluded.newPreferenceName,
          createPreference = excluded.createPreference,
          newPreferenceName = excluded.newPreferenceName`,
      values: [userId, caseId, createPreference, newPreferenceName],
    },
  ],

  setSent: (userId: Id, caseId: Id): Steps => [
    {
      sql: 'UPDATE preferenceWishes SET isSent = 1 WHERE userId = ? AND caseId = ?',
      values: [userId, caseId],
    },
  ],

  /** With a name, only while that is still what the user wants. */
  remove: (userId: Id, caseId: Id, name?: string): Steps => [
    {
      sql: 'DELETE FROM preferenceWishes WHERE userId = ?1 AND caseId = ?2 AND ifnull(?3, newPreferenceName) = newPreferenceName',
      values: [userId, caseId, name ?? null],
    },
  ],
});

export const preferenceWishes = {
  ...changes,

  selectAll: (userId: Id): Promise<PreferenceWish[]> =>
    executeReader('customer', 'SELECT * FROM preferenceWishes WHERE userId = ?', [userId]),

  async select(userId: Id, caseId: Id): Promise<PreferenceWish | undefined> {
    const wishes = await preferenceWishes.selectAll(userId);
    return wishes.find((wish) => wish.caseId === Number(caseId));
  },
};
