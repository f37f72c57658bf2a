/**
 * Removals and changes of used units whose case was not saved: its user was signed out, or the phone has ended the app.
 * They wait here until he opens the case again, and meanwhile the units are as he has saved them. What he has added
 * stays in the case, and is sent.
 */
import type { Id } from '../../core/id.ts';
import { caseHeaders } from '../case/caseHeaders.ts';
import { caseInUse } from '../case/caseInUse.ts';
import { executeReader } from '../commands.ts';
import { type Steps, tableChanges } from '../steps.ts';
import { changeUsage } from './changeUsage.ts';
import { type RemovedUnit, removedUsage } from './removedUsage.ts';
import { type CopiedUnit, unchangedUsage } from './unchangedUsage.ts';
import { choicesSince, pickChoices, takeBack, withChoices } from './unitChanges.ts';
import { type ReplacedUnit, usage } from './usage.ts';
import type { UsageRow } from './usageReads.ts';

export interface HeldUnit extends Pick<UsageRow, 'caseId' | 'catalog' | 'lotCode' | 'rfid' | 'usageItemId'> {
  /** The columns that he has changed, with their values; nothing for a removal. */
  readonly wish: string | null;
}

/** All that the device has of the case's usage. */
interface Parts {
  readonly units: readonly UsageRow[];
  readonly removed: readonly RemovedUnit[];
  readonly copies: readonly CopiedUnit[];
}

const { steps, ...operations } = tableChanges({
  add: (userId: Id, caseId: Id, units: readonly HeldUnit[]): Steps => [
    {
      sql: `
        INSERT INTO heldUsage (userId, caseId, catalog, lotCode, rfid, usageItemId, wish)
        VALUES (?, ?, ?, ?, ?, ?, ?)`,
      data: units,
      params: [userId, caseId],
      properties: ['catalog', 'lotCode', 'rfid', 'usageItemId', 'wish'],
    },
  ],

  removeByCaseId: (userId: Id, caseId: Id): Steps => [
    { sql: 'DELETE FROM heldUsage WHERE userId = ? AND caseId = ?', values: [userId, caseId] },
  ],
});

type Item = Pick<UsageRow, 'catalog' | 'lotCode' | 'rfid'>;

const isSameItem = (one: Item, other: Item) =>
  one.catalog.toUpperCase() === other.catalog.toUpperCase() &&
  (one.lotCode ?? '').toUpperCase() === (other.lotCode ?? '').toUpperCase() &&
  (one.rfid || '') === (other.rfid || '');

const isUnsent = ({ usageItemId, committedToServer }: UsageRow) =>
  usageItemId === null && committedToServer !== 1;

/** The copies of units that were removed since. What the server knows has also left a removal. */
function findRemoved({ units, removed, copies }: Parts) {
  const present = new Set(units.map(({ id }) => id));
  const missing = copies.filter(({ unitId }) => unitId !== null && !present.has(unitId));
  const known = missing.filter((copy) => !isUnsent(copy));
  const removals = removed.flatMap((removal) => {
    if (removal.isStored) return [];
    const place = known.findIndex(
      (copy) => copy.usageItemId === removal.usageItemId && isSameItem(removal, copy),
    );
    return known.splice(place, place < 0 ? 0 : 1).map((copy) => ({ removal, copy }));
  });
  return {
    removals: removals.map(({ removal }) => removal),
    copies: [...removals.map(({ copy }) => copy), ...missing.filter(isUnsent)],
  };
}

function holdSteps(userId: Id, caseId: Id, parts: Parts): Steps {
  const { units, copies } = parts;
  const restored = findRemoved(parts);
  const held: HeldUnit[] = restored.copies.map((copy) => ({ ...copy, wish: null }));
  const takenBack: ReplacedUnit[] = [];
  const before = new Map(copies.map((copy) => [copy.unitId, copy]));
  for (const unit of units) {
    const copy = before.get(unit.id);
    const changed = copy && unit.committedToServer !== 1 ? choicesSince(copy, unit) : [];
    if (!copy || changed.length === 0) continue;
    const { committedToServer } = copy;
    takenBack.push({ ...unit, ...takeBack(unit, copy), id: unit.id, committedToServer });
    const wish = JSON.stringify(pickChoices(unit, changed));
    held.push({ ...unit, wish });
  }
  return [
    ...usage.steps.replaceUnits(takenBack),
    ...unchangedUsage.steps.restoreUnits(restored.copies),
    ...removedUsage.steps.removeAccepted(restored.removals),
    ...steps.add(userId, caseId, held),
    // A download may bring the case another usage, with which the copy has nothing to do.
    ...unchangedUsage.steps.removeByCaseId(userId, caseId),
  ];
}

function findUnits(units: readonly UsageRow[], held: readonly HeldUnit[]) {
  const free = [...units];
  return held.flatMap((one) => {
    const place = free.findIndex((unit) =>
      one.usageItemId ? unit.usageItemId === one.usageItemId : isSameItem(one, unit),
    );
    // Somebody else has deleted it.
    if (place < 0) return [];
    return free.splice(place, 1).map((unit) => ({ unit, wish: one.wish }));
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
  hold: (customer: string, userId: Id, caseId: number): Promise<void> =>
    changeUsage(customer, userId, caseId, (units, removed, copies) =>
      caseInUse.id() === caseId || copies.length === 0
        ? []
        : holdSteps(userId, caseId, { units, removed, copies }),
    ),

  /** Makes the removals and changes again in the usage that the case has by now. */
  takeUp: (customer: string, userId: Id, caseId: number, held: readonly HeldUnit[]): Promise<void> =>
    changeUsage(customer, userId, caseId, (units) => {
      const found = findUnits(units, held);
      const removedIds = found.filter(({ wish }) => wish === null).map(({ unit }) => unit.id);
      const changed = found.flatMap(({ unit, wish }) =>
        wish === null ? [] : [withChoices(unit, JSON.parse(wish))],
      );
      return [
        ...(found.length > 0 ? caseHeaders.steps.updateNoSave(userId, caseId, caseId, '*') : []),
        ...removedUsage.steps.add(removedIds),
        ...usage.steps.removeByIds(removedIds),
        ...usage.steps.replaceUnits(changed),
        ...steps.removeByCaseId(userId, caseId),
      ];
    }),
};
