/** How the kits of a case are shipped from the case's own branch. */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { replaceRows, type Steps, tableChanges } from '../steps.ts';

export interface ShippingInstructions {
  readonly shipToAddressId?: Id | null;
  readonly attention?: string | null;
  /** Packed. */
  readonly arriveByDate?: string | null;
  readonly shippingMethodId?: Id | null;
}

interface ShippingInstructionsRow extends Required<ShippingInstructions> {
  readonly userId: number;
  /** The case's. */
  readonly id: number;
}

const fields = ['shipToAddressId', 'attention', 'arriveByDate', 'shippingMethodId'] as const;

/** For a comparison. What is not chosen has many forms. */
export const packShipping = (instructions: ShippingInstructions | undefined): string =>
  JSON.stringify(fields.map((field) => String(instructions?.[field] || '')));

const changes = tableChanges({
  /** In the place of the earlier ones. What is not chosen is stored as empty, so that the server empties it too. */
  update(userId: Id, caseId: Id, instructions: ShippingInstructions): Steps {
    const row: ShippingInstructions = Object.fromEntries(
      fields.map((field) => [field, instructions[field] || '']),
    );
    return [replaceRows('caseShippingInstructions', { userId, id: caseId }, fields, [row])];
  },

  /** The last of the list remains. */
  updateMultiple: (
    userId: Id,
    caseId: Id,
    list: readonly ShippingInstructions[] | null | undefined,
  ): Steps => [replaceRows('caseShippingInstructions', { userId, id: caseId }, fields, list)],
});

export const caseShippingInstructions = {
  ...changes,

  async select(userId: Id, caseId: Id): Promise<ShippingInstructionsRow | undefined> {
    const sql = 'SELECT * FROM caseShippingInstructions WHERE userId = ? AND id = ?';
    const [row] = await executeReader<ShippingInstructionsRow>('customer', sql, [userId, caseId]);
    return row;
  },
};
