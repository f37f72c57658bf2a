/**
 * Removals and changes of used units whose case was not saved: its user was signed out, or the phone has ended the app.
 * They wait here until he opens the case again, and meanwhile the units are as he has saved them. What he has added
 * stays in the case, and is sent. Who has signed since has signed for another list: the signature waits as well.
 */
import type { Id } from '../../core/id.ts';
import { caseHeaders } from '../case/caseHeaders.ts';
import { caseInUse } from '../case/caseInUse.ts';
import { caseSignatures } from '../case/caseSignatures.ts';
import {
  type LostSignature,
  signedFor,
  type UnsavedSignature,
  unsavedSignatures,
} from '../case/unsavedSignatures.ts';
import { executeReader } from '../commands.ts';
import { type Steps, tableChanges } from '../steps.ts';
import { isSameItem, takeMostAlike } from './alikeUnits.ts';
import { changeUsage, type UsageParts } from './changeUsage.ts';
import { removedUsage } from './removedUsage.ts';
import { unchangedUsage } from './unchangedUsage.ts';
import { type Choices, choicesSince, pickChoices, withChoices } from './unitChanges.ts';
import { findUnsaved, takeBackSteps } from './unsavedUsage.ts';
import { usage } from './usage.ts';
import type { UsageRow } from './usageReads.ts';

export interface HeldUnit extends Pick<UsageRow, 'caseId' | 'catalog' | 'lotCode' | 'rfid' | 'usageItemId'> {
  /** What was chosen for it before, by which it is told from others of its lot. */
  readonly chosen: string;
  /** The columns that he has changed, with their values; nothing for a removal. */
  readonly wish: string | null;
}

const { steps, ...operations } = tableChanges({
  add: (userId: Id, caseId: Id, units: readonly HeldUnit[]): Steps => [
    {
      sql: `
        INSERT INTO heldUsage (userId, caseId, catalog, lotCode, rfid, usageItemId, chosen, wish)
        VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
      data: units,
      params: [userId, caseId],
      properties: ['catalog', 'lotCode', 'rfid', 'usageItemId', 'chosen', 'wish'],
    },
  ],

  removeByCaseId: (userId: Id, caseId: Id): Steps => [
    { sql: 'DELETE FROM heldUsage WHERE userId = ? AND caseId = ?', values: [userId, caseId] },
  ],
});

function holdSteps(
  userId: Id,
  caseId: Id,
  parts: UsageParts,
  signatures: readonly UnsavedSignature[],
): Steps {
  const unsaved = findUnsaved(parts);
  const { changed, removed } = unsaved;
  const toHeld = (before: UsageRow, wish: Partial<Choices> | null): HeldUnit => ({
    ...before,
    chosen: JSON.stringify(pickChoices(before)),
    wish: wish && JSON.stringify(wish),
  });
  const saved = signedFor([...parts.units, ...removed]);
  return [
    ...takeBackSteps(unsaved),
    ...steps.add(userId, caseId, [
      ...removed.map((unit) => toHeld(unit, null)),
      ...changed.map(({ unit, before }) => toHeld(before, pickChoices(unit, choicesSince(before, unit)))),
    ]),
    ...signatures
      .filter(({ name, units }) => name === null && units !== saved)
      .flatMap(({ signer }) => unsavedSignatures.steps.hold(userId, caseId, signer)),
    // A download may bring the case another usage, with which the copy has nothing to do.
    ...unchangedUsage.steps.removeByCaseId(userId, caseId),
  ];
}

function findUnits(units: readonly UsageRow[], held: readonly HeldUnit[]) {
  const free = [...units];
  return held.flatMap(({ wish, chosen, ...one }) => {
    const isIt = (unit: UsageRow) =>
      one.usageItemId ? unit.usageItemId === one.usageItemId : isSameItem(one, unit);
    const unit = takeMostAlike(free, isIt, JSON.parse(chosen));
    // Somebody else has deleted it.
    return unit ? { unit, wish } : [];
  });
}

export const heldUsage = {
  ...operations,
  steps,

  selectAll: (userId: Id): Promise<HeldUnit[]> =>
    executeReader('customer', 'SELECT * FROM heldUsage WHERE userId = ? ORDER BY caseId, rowid', [userId]),

  /** Unsent cases that were left without being saved, or may have been. */
  async selectLeft(userId: Id): Promise<number[]> {
    const sql = `
      SELECT id FROM caseHeaders WHERE userId = ?1 AND noSave IS '*'
      AND id IN (SELECT caseId FROM unchangedUsage WHERE userId = ?1)`;
    return (await executeReader<{ id: number }>('customer', sql, [userId])).map(({ id }) => id);
  },

  /** For a case that nobody works on. */
  async hold(customer: string, userId: Id, caseId: number): Promise<void> {
    const signatures = await unsavedSignatures.select(userId, caseId);
    await changeUsage(customer, userId, caseId, (parts) =>
      caseInUse.id() === caseId || parts.copies.length === 0
        ? []
        : holdSteps(userId, caseId, parts, signatures),
    );
  },

  /**
   * Makes the removals and changes again in the usage that the case has by now. Gives the signatures that were not given
   * for what comes of it, or whose place somebody else has taken.
   */
  async takeUp(
    customer: string,
    userId: Id,
    caseId: number,
    held: readonly HeldUnit[],
    given: readonly UnsavedSignature[],
  ): Promise<readonly LostSignature[]> {
    const present = await caseSignatures.select(userId, caseId);
    const signatures = given.map((one) => ({ ...one, signedBy: present?.[`${one.signer}SignatureName`] }));
    let lost: readonly LostSignature[] = [];
    await changeUsage(customer, userId, caseId, ({ units }) => {
      const found = findUnits(units, held);
      const removedIds = found.filter(({ wish }) => wish === null).map(({ unit }) => unit.id);
      const changed = found.flatMap(({ unit, wish }) =>
        wish === null ? [] : [withChoices(unit, JSON.parse(wish))],
      );
      const list = signedFor(units.filter(({ id }) => !removedIds.includes(id)));
      lost = signatures.filter(({ units: signed, signedBy }) => signed !== list || signedBy);
      const isUnsaved = found.length > 0 || signatures.length > lost.length;
      return [
        ...(isUnsaved ? caseHeaders.steps.updateNoSave(userId, caseId, caseId, '*') : []),
        ...removedUsage.steps.add(removedIds),
        ...usage.steps.removeByIds(removedIds),
        ...usage.steps.replaceUnits(changed),
        ...steps.removeByCaseId(userId, caseId),
        ...signatures.flatMap((signature) =>
          lost.includes(signature)
            ? unsavedSignatures.steps.remove(userId, caseId, signature.signer)
            : unsavedSignatures.steps.putBack(userId, caseId, signature.signer),
        ),
      ];
    });
    return lost;
  },
};
