/** The instructions for shipping the kits of a case from the case's own branch. */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { replaceRows, type Steps, tableChanges } from '../steps.ts';

export interface ShippingInstructions {
  readonly shipToAddressId?: Id | null;
  readonly attention?: string | null;
  /** The time by which the kits must arrive, packed as "2024||01||31||08||30". */
  readonly arriveByDate?: string | null;
  readonly shippingMethodId?: Id | null;
}

interface ShippingInstructionsRow extends Required<ShippingInstructions> {
  readonly userId: number;
  readonly id: number;
}

const fields = ['shipToAddressId', 'attention', 'arriveByDate', 'shippingMethodId'] as const;

/** Returns the instructions as one text, so that they can be compared. Undefined, null, 0 and "" count as equal. */
export const packShipping = (instructions: ShippingInstructions | undefined): string =>
  JSON.stringify(fields.map((field) => String(instructions?.[field] || '')));

const changes = tableChanges({
  /** Replaces the instructions. Empty fields are stored as "", so that they are also cleared on the server. */
  update(userId: Id, caseId: Id, instructions: ShippingInstructions): Steps {
    const row: ShippingInstructions = Object.fromEntries(
      fields.map((field) => [field, instructions[field] || '']),
    );
    return [replaceRows('caseShippingInstructions', { userId, id: caseId }, fields, [row])];
  },

  /** Stores only the last instructions of the list, because each entry replaces the entry before. */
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
