/** The preference cards that users want to create from their cases. A card is created after its case was sent. */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { type Steps, tableChanges } from '../steps.ts';

export interface PreferenceWish {
  readonly caseId: number;
  /** `Single`: the card is for the hospital of the case. `All`: the card is for all hospitals. */
  readonly createPreference: 'Single' | 'All';
  readonly newPreferenceName: string;
  /** 1 if the server was asked to create the card, but has not answered. The card may already exist. */
  readonly isSent: 0 | 1;
}

const changes = tableChanges({
  /**
   * Replaces the case's earlier wish for a new card. If both cards have the same name, `isSent` is kept, because the
   * server may already have created this card.
   */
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

  /** Deletes the wish. If `name` is given, only a wish for a card with this name is deleted. */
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
